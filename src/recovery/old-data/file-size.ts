export const fileSize = ({ size }: File) => `${Math.ceil(size / 1024).toLocaleString()} KB`
