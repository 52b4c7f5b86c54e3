/**
 * Turns lists of extensions, grouped by icon, into one lookup from a dotted extension to its icon,
 * which `attachIcon` asks in lower case.
 */
const EXTENSIONS = {
  image: 'png jpg jpeg gif webp avif bmp svg ico',
  music: 'mp3 wav ogg m4a aac flac opus',
  film: 'mp4 webm mov',
  package: 'zip gz tar',
  filePdf: 'pdf',
  fileMd: 'md markdown',
  fileHtml: 'htm html',
  filePpt: 'pptx ppt',
  fileDoc: 'docx doc',
  fileXls: 'xlsx xls csv',
  code: 'js mjs ts py go rs java c h sh css json',
};

const ICONS = new Map(
  Object.entries(EXTENSIONS).flatMap(([icon, list]) => list.split(' ').map((extension) => [`.${extension}`, icon])),
);

/** The icon of a file in a conversation, by its last extension. */
export function attachIcon(path: string): string {
  // Without a dot, `slice(-1)` leaves the last character, which matches no key, so the icon is
  // "doc".
  return ICONS.get(path.slice(path.lastIndexOf('.')).toLowerCase()) ?? 'doc';
}
