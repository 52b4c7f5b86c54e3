/**
 * Maps the MIME types of generated media to file extensions and speech format names to MIME types,
 * and builds data URLs. Both lookups are plain tables with a fallback, so an unknown value gets a
 * default instead of an error.
 */
const EXTENSIONS = new Map([
  ['image/jpeg', 'jpg'],
  ['image/png', 'png'],
  ['image/webp', 'webp'],
  ['image/gif', 'gif'],
  ['video/mp4', 'mp4'],
  ['video/webm', 'webm'],
  ['video/quicktime', 'mov'],
  ['audio/mpeg', 'mp3'],
  ['audio/mp3', 'mp3'],
  ['audio/wav', 'wav'],
  ['audio/x-wav', 'wav'],
  ['audio/wave', 'wav'],
  ['audio/pcm', 'pcm'],
  ['audio/ogg', 'ogg'],
  ['audio/flac', 'flac'],
  ['model/gltf-binary', 'glb'],
  ['model/gltf+json', 'gltf'],
  ['application/octet-stream', 'bin'],
  ['application/zip', 'zip'],
]);

const FAMILY_EXTENSIONS = [
  ['video/', 'mp4'],
  ['audio/', 'mp3'],
  ['model/', 'glb'],
] as const;

const SPEECH_TYPES = new Map([
  ['wav', 'audio/wav'],
  ['pcm', 'audio/pcm'],
  ['ogg_opus', 'audio/ogg'],
  ['ogg', 'audio/ogg'],
]);

/** The file extension, without a dot, under which a generated medium is saved. */
export function extForMime(mimeType = ''): string {
  const type = mimeType.toLowerCase();
  // An exact match wins, then the family, then png: `video/x-matroska` is in no table entry but
  // starts with `video/`, so it gives mp4, while `image/bmp` has no family and gives png.
  return EXTENSIONS.get(type) ?? FAMILY_EXTENSIONS.find(([family]) => type.startsWith(family))?.[1] ?? 'png';
}

/** The MIME type of speech in the given `response_format`. */
export function mimeForFormat(format = ''): string {
  return SPEECH_TYPES.get(format.toLowerCase()) ?? 'audio/mpeg';
}

export function dataUrl(mimeType: string, base64: string): string {
  return `data:${mimeType};base64,${base64}`;
}
