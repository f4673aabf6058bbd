/** The release that this code is. */
export const APP_DEFAULT_VERSION_CODE = 351
export const APP_DEFAULT_VERSION_NAME = 'v2.0.136'
