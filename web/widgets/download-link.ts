/** Hands a URL to the browser as a download under the given name. */
export function clickDownloadLink(url: string, name: string, page: Document = document): void {
  const link = page.createElement('a');
  link.href = url;
  link.download = name;
  page.body.append(link);
  link.click();
  link.remove();
}

/** Long enough for the browser to have taken the download over. */
const BLOB_URL_LIFE_MS = 10_000;

export function downloadBlob(blob: Blob, name: string): void {
  const url = URL.createObjectURL(blob);
  clickDownloadLink(url, name);
  setTimeout(() => URL.revokeObjectURL(url), BLOB_URL_LIFE_MS);
}
