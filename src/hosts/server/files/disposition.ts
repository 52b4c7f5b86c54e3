import { basename } from 'node:path';

const MAX_NAME_LENGTH = 180;

/** The header, with the name both in ASCII and in UTF-8. */
export function contentDisposition(name: string, attachment = false): string {
  const shown = name.toWellFormed() || 'file';
  const ascii = shown.replace(/[^\x20-\x7e]/g, '_').replace(/["\\]/g, "'");
  return `${attachment ? 'attachment' : 'inline'}; filename="${ascii}"; filename*=UTF-8''${encodeURIComponent(shown)}`;
}

/** The name to offer: a download may ask for another one than the file's own. */
export function downloadDispositionName({ searchParams }: URL, fallback: string): string {
  const asked = searchParams.get('dl') === '1' ? (searchParams.get('name') ?? '') : '';
  const name = basename(asked.replaceAll('\\', '/')).slice(0, MAX_NAME_LENGTH);
  const usable = !['', '.', '..'].includes(name) && name.split('').every((unit) => unit >= ' ');
  return usable ? name : basename(fallback) || 'file';
}
