/** A call takes only so many arguments. */
const BYTES_PER_CALL = 0x8000;

export function toBase64(bytes: Uint8Array): string {
  let binary = '';
  for (let start = 0; start < bytes.length; start += BYTES_PER_CALL) {
    binary += String.fromCharCode(...bytes.subarray(start, start + BYTES_PER_CALL));
  }
  return btoa(binary);
}

/** Not every browser has its own decoder yet. */
const native: Partial<Pick<Uint8ArrayConstructor, 'fromBase64'>> = Uint8Array;

export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  // A terminal sends megabytes, for which the loop takes many times as long, and `Uint8Array.from` fifty times that.
  if (native.fromBase64) return native.fromBase64(text);
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = binary.charCodeAt(at);
  return bytes;
}
