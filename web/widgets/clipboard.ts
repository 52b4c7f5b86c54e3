import { hasErrorCode } from '../../src/common/errors.ts';
import { clickDownloadLink } from './download-link.ts';

/** What the functions use of the page; an insecure origin or an older web view lacks some of it. */
export interface ClipboardEnv {
  navigator?: { clipboard?: Partial<Pick<Clipboard, 'write' | 'writeText'>> };
  document?: Document;
  ClipboardItem?: typeof ClipboardItem;
  Blob?: typeof Blob;
  URL?: Pick<typeof URL, 'createObjectURL' | 'revokeObjectURL'>;
}

type MaybeImage = Blob | null | undefined;

export class ClipboardError extends Error {
  override name = 'ClipboardError';
  readonly code: 'unavailable' | 'image';

  constructor(code: ClipboardError['code']) {
    super(code);
    this.code = code;
  }
}

const EXTENSIONS: Record<string, string> = { 'image/jpeg': 'jpg', 'image/webp': 'webp' };

export async function copyText(text?: string | number | null, env: ClipboardEnv = globalThis): Promise<void> {
  const value = String(text ?? '');
  const clipboard = env.navigator?.clipboard;
  if (clipboard?.writeText) return clipboard.writeText(value);
  if (!env.document?.body || !copyBySelection(value, env.document)) throw new ClipboardError('unavailable');
}

/** Copies text with an HTML alternative, or the text alone where that is all the clipboard takes. */
export async function copyRich(
  { text, html }: { text?: string | null; html?: string | null },
  env: ClipboardEnv = globalThis,
): Promise<void> {
  const clipboard = env.navigator?.clipboard;
  if (!clipboard?.write || !env.ClipboardItem) return copyText(text, env);
  const entry = (type: string, content?: string | null) => ({
    [type]: new (env.Blob ?? Blob)([content ?? ''], { type }),
  });
  return clipboard.write([new env.ClipboardItem({ ...entry('text/plain', text), ...entry('text/html', html) })]);
}

/** Copies an image, which may still be in the making (then as PNG); downloads it where images cannot be copied. */
export async function copyImage(
  blob: MaybeImage | Promise<MaybeImage>,
  env: ClipboardEnv = globalThis,
  opts: { filename?: string } = {},
): Promise<'clipboard' | 'download'> {
  if (!blob) throw new ClipboardError('image');
  const ready = Promise.resolve(blob).then((image) => {
    if (!image) throw new ClipboardError('image');
    return image;
  });

  const clipboard = env.navigator?.clipboard;
  if (clipboard?.write && env.ClipboardItem) {
    const type = ('type' in blob && blob.type) || 'image/png';
    // Nothing is awaited first: the browser admits the write only while the user's gesture lasts.
    await Promise.all([ready, clipboard.write([new env.ClipboardItem({ [type]: ready })])]);
    return 'clipboard';
  }

  const image = await ready;
  const { URL: urls, document: page } = env;
  if (!urls || !page?.body) throw new ClipboardError('image');
  const url = urls.createObjectURL(image);
  clickDownloadLink(url, downloadName(image.type, opts.filename), page);
  // Revoked at once, the URL would be gone before the browser starts the download.
  setTimeout(() => urls.revokeObjectURL(url), 0);
  return 'download';
}

/** The shell dictionary's key that explains a failed copy. */
export function clipboardFailKey(error: unknown): 'clipboardImageUnavailable' | 'clipboardUnavailable' {
  return hasErrorCode(error, 'image') ? 'clipboardImageUnavailable' : 'clipboardUnavailable';
}

function copyBySelection(value: string, page: Document): boolean {
  const area = page.createElement('textarea');
  area.value = value;
  area.readOnly = true;
  area.style.cssText = 'position: fixed; left: -9999px';
  page.body.append(area);
  try {
    area.select();
    return page.execCommand('copy');
  } catch {
    // The caller reports it like a refusal.
    return false;
  } finally {
    area.remove();
  }
}

function downloadName(type: string, source = ''): string {
  const [path = ''] = /^(data|blob):/i.test(source) ? [] : source.split(/[?#]/);
  const stem = (path.split(/[/\\]/).at(-1) ?? '').replace(/\.[^.]*$/, '');
  return `${stem || 'image'}.${EXTENSIONS[type] ?? 'png'}`;
}
