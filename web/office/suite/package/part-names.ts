/**
 * Part names are relative to the package, percent-decoded and without a leading "/". The package itself, as the owner of
 * relationships, is "".
 */

export function relsPath(part: string): string {
  const folder = part.slice(0, part.lastIndexOf('/') + 1);
  return `${folder}_rels/${part.slice(folder.length)}.rels`;
}

/** The part that a relationships part belongs to; any other name comes back as it is. */
export function owner(name: string): string {
  if (name === '_rels/.rels') return '';
  const [, folder, file] = /^(.*\/)?_rels\/([^/]+)\.rels$/s.exec(name) ?? [];
  return file === undefined ? name : `${folder ?? ''}${file}`;
}

/** Percent-decoded. A "%" that begins no valid escape stands for itself, as people name files "50%.png". */
export function decodePart(text: string): string {
  return text.replace(/(?:%[\da-f]{2})+/gi, (escapes) => {
    try {
      return decodeURIComponent(escapes);
    } catch {
      return escapes;
    }
  });
}

export interface ResolvedTarget {
  part: string;
  /** From its "#" on, or empty. */
  fragment: string;
}

/** What a reference in the part `base` leads to. */
export function resolve(base: string, target: string): ResolvedTarget {
  if (/^(?:[a-z][a-z\d+.-]*:|\/\/)|\\/i.test(target)) throw new Error(`Invalid internal part URI: ${target}`);
  const hash = target.indexOf('#');
  const fragment = hash < 0 ? '' : target.slice(hash);
  const path = decodePart(hash < 0 ? target : target.slice(0, hash));
  const segments = path.startsWith('/') ? [] : base.split('/');
  if (path !== '' && !path.startsWith('/')) segments.pop();
  for (const segment of path.split('/')) {
    if (segment === '' || segment === '.') continue;
    if (segment !== '..') segments.push(segment);
    else if (segments.pop() === undefined) throw new Error('Part URI escapes package');
  }
  return { part: segments.join('/'), fragment };
}

/** The reference from one part to another. From "" it is the encoded name, as archives store it. */
export function relative(from: string, to: string): string {
  const folders = from.split('/').slice(0, -1);
  const segments = to.split('/');
  let shared = 0;
  while (shared < segments.length - 1 && folders[shared] === segments[shared]) shared++;
  const up = folders.slice(shared).map(() => '..');
  const down = segments.slice(shared).map((segment) => encodeURIComponent(segment).replaceAll('%3A', ':'));
  return [...up, ...down].join('/');
}

/** Encodes what a target may not hold, and leaves what is encoded already. */
export function escapeTarget(target: string): string {
  return target.toWellFormed().replace(/[\0- \x7f-\u{10ffff}]+/gu, encodeURIComponent);
}
