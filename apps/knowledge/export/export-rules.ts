import { leadingMdH1 } from '../../../src/common/knowledge/headings.ts';

export const EXPORT_FORMATS = ['word', 'pdf', 'image', 'original'] as const;
export type ExportFormat = (typeof EXPORT_FORMATS)[number];

/** Made from the laid-out pages, as opposed to the file as it is. */
export const exportPagedFormat = (format: ExportFormat) => format !== 'original';

/** Whether what the user calls the original is the document's Markdown: there is no imported file, or it is Markdown. */
export const exportOriginalShowsMarkdown = (name = '') => /^$|\.(?:md|markdown)$/i.test(name.trim());

/** A preview may be a little too long for its pages by scaling and rounding. */
const OVERRUN_PX = 8;

export function exportPageCount(contentHeight: number, pageHeight: number): number {
  const pages = (contentHeight - OVERRUN_PX) / (pageHeight > 0 ? pageHeight : 1);
  return Math.max(1, Math.ceil(pages) || 1);
}

const NAME_MAX = 80;
const KNOWN_EXTENSION = /\.(?:pdf|docx|png|jpe?g|zip|md|markdown|txt)$/i;

/** The name of the download of a document with this title. */
export function exportFileName(title: string, extension: string): string {
  // A title with an extension is the path of a file. Any other may hold a slash as it may hold a comma.
  const leaf = KNOWN_EXTENSION.test(title.trim()) ? (title.split(/[\\/]/).at(-1) ?? '') : title;
  // eslint-disable-next-line no-control-regex -- these are what file systems refuse
  const words = leaf.replaceAll(/[\u0000-\u001f\\/:*?<>|"]/g, ' ').replaceAll(/\s+/g, ' ');
  const name = [...words.trim()].slice(0, NAME_MAX).join('').replace(KNOWN_EXTENSION, '').trim() || 'export';
  return `${name}.${extension}`;
}

/** The Markdown file, which names its title itself. */
export function exportMarkdown(title: string, body: string): string {
  const heading = title.trim();
  return !heading || leadingMdH1(body) === heading ? body : `# ${heading}\n\n${body}`;
}
