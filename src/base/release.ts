/** The release that this code is. */
export const APP_DEFAULT_VERSION_CODE = 351
export const APP_DEFAULT_VERSION_NAME = 'v2.0.136'

/** Of the package that a phone installs, in bytes. */
export const LARGEST_PACKAGE = 200 * 2 ** 20
export const PACKAGE_TOO_LARGE = '安装包请保持在 200 MB 以内'
