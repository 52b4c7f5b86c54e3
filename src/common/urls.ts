/** Whether the text begins with `http://` or `https://`, in any case. */
export function isWebUrl(text: string): boolean {
  return /^https?:\/\//i.test(text);
}

/** The decoded text; undefined when an escape in it is malformed. */
export function percentDecode(text: string): string | undefined {
  try {
    return decodeURIComponent(text);
  } catch {
    // Each caller has its own way of going on without it.
    return undefined;
  }
}
