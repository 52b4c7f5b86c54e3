import { trimBothOf, trimEndOf } from '../trim.ts';

/** A title as a file name or a segment of a display path. `max` counts code points. */
export function slugify(title: string, max = 80): string {
  const slug = trimBothOf(title.replace(/[\\/:*?"<>|\u0000-\u001f\s-]+/g, '-'), '-.');
  return (slug.length > max ? trimEndOf([...slug].slice(0, max).join(''), '-.') : slug) || 'untitled';
}
