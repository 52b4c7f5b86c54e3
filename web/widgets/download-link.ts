/** Hands a URL to the browser as a download under the given name. */
export function clickDownloadLink(url: string, name: string, page: Document = document): void {
  const link = page.createElement('a');
  link.href = url;
  link.download = name;
  page.body.append(link);
  link.click();
  link.remove();
}
