const NAME_MAX = 80;

/** The name of the file that a note is downloaded as. */
export function noteDownloadName(title = ''): string {
  // eslint-disable-next-line no-control-regex -- these are what file systems refuse
  const words = title.replaceAll(/[\u0000-\u001f\\/:*?<>|"]/g, ' ').replaceAll(/\s+/g, ' ');
  const name = words.trim().replace(/[. ]+$/, '');
  return `${[...name].slice(0, NAME_MAX).join('').trim() || 'untitled'}.md`;
}
