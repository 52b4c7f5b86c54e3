/**
 * Translates between file extensions and media types, with a fallback each way for unknown ones.
 */
const TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  jpe: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  svg: 'image/svg+xml',
  webp: 'image/webp',
  tif: 'image/tiff',
  tiff: 'image/tiff',
  emf: 'image/x-emf',
  wmf: 'image/x-wmf',
  ico: 'image/x-icon',
};
/**
 * Not a full inverse: 'jpg' comes back as 'jpeg', and the type of 'ico' as 'png'.
 */
const EXTENSIONS: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpeg',
  'image/gif': 'gif',
  'image/bmp': 'bmp',
  'image/svg+xml': 'svg',
  'image/webp': 'webp',
  'image/tiff': 'tiff',
  'image/x-emf': 'emf',
  'image/x-wmf': 'wmf',
};

/**
 * Expects no dot; 'PNG' works, '.png' gets the fallback.
 */
export function extToMime(ext: string): string {
  return TYPES[ext.toLowerCase()] ?? 'application/octet-stream';
}

export function mimeToExt(type: string): string {
  return EXTENSIONS[type] ?? 'png';
}
