/** The paper that a document asks for: the name of a size, or measures of its own. */
export interface PageRequest {
  size?: string;
  width?: string;
  height?: string;
  orientation?: string;
  /** One to four lengths, as in a style sheet. */
  padding?: string;
}

export interface PageLayout {
  width: string;
  height: string;
  padding: string;
  /** The custom properties from which the style sheets draw the page. */
  style: Record<`--omd-page-${string}`, string>;
}

const PAGE_SIZES: Readonly<Record<string, readonly [width: string, height: string]>> = {
  a3: ['297mm', '420mm'],
  a4: ['210mm', '297mm'],
  a5: ['148mm', '210mm'],
};
const DEFAULT_PADDING = '25.4mm 26mm';

const CSS_LENGTH = /^\d+(?:\.\d+)?(px|mm|cm|in|pt)$/;
const PIXELS: Readonly<Record<string, number>> = { mm: 96 / 25.4, cm: 96 / 2.54, in: 96, pt: 96 / 72 };

/** The page box, or null for a document without paper. */
export function resolvePageLayout(input?: PageRequest | string | null): PageLayout | null {
  if (!input || input === 'auto') return null;
  const request = typeof input === 'string' ? { size: input } : input;
  const size = String(request.size ?? '').toLowerCase();
  const [presetWidth = '', presetHeight = ''] = (Object.hasOwn(PAGE_SIZES, size) && PAGE_SIZES[size]) || [];
  let width = validLength(request.width) || presetWidth;
  let height = validLength(request.height) || presetHeight;
  if (!width || !height) return null;
  if (request.orientation === 'landscape') [width, height] = [height, width];

  const padding = validBox(request.padding) || DEFAULT_PADDING;
  const { pt, pr, pb, pl } = boxSides(padding);
  const style = {
    '--omd-page-width': width,
    '--omd-page-height': height,
    '--omd-page-padding': padding,
    '--omd-page-pt': pt,
    '--omd-page-pr': pr,
    '--omd-page-pb': pb,
    '--omd-page-pl': pl,
  };
  return { width, height, padding, style };
}

function validLength(value?: string): string {
  const text = String(value ?? '').trim();
  return CSS_LENGTH.test(text) ? text : '';
}

function validBox(value?: string): string {
  const lengths = String(value ?? '')
    .trim()
    .split(/\s+/);
  return lengths.length <= 4 && lengths.every(validLength) ? lengths.join(' ') : '';
}

function boxSides(padding: string) {
  const [pt = '', pr = pt, pb = pt, pl = pr] = padding.split(' ');
  return { pt, pr, pb, pl };
}

/** A length in pixels; 0 when the text begins with no number. */
export function lengthPx(value: string): number {
  const text = value.trim();
  return (Number.parseFloat(text) || 0) * (PIXELS[/[a-z]+$/.exec(text)?.[0] ?? ''] ?? 1);
}

interface ReadingPlace {
  /** How far the content has been scrolled past the top of the view. */
  offset: number;
  contentHeight: number;
  pageHeight: number;
  viewHeight?: number;
}

/** The page that the reader has before them. Whoever sees the end is on the last page, however short that is. */
export function pageAt(place: ReadingPlace): { page: number; pages: number } {
  const pageHeight = Math.max(1, place.pageHeight || 1);
  const contentHeight = Math.max(0, place.contentHeight || 0);
  const pages = Math.max(1, Math.ceil(contentHeight / pageHeight));
  const viewHeight = Math.max(1, place.viewHeight || pageHeight);
  const offset = Math.max(0, place.offset || 0);
  const atEnd = offset + viewHeight >= contentHeight - 1;
  return { page: atEnd ? pages : Math.min(pages, Math.floor(offset / pageHeight) + 1), pages };
}
