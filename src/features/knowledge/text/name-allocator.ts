export type NameAllocator = (dir: string, name: string, ext?: string) => string;

/** Keeps the names within each folder apart, in any letter case: a second `Notes.md` becomes `Notes (2).md`. */
export function nameAllocator(): NameAllocator {
  /** For each name in use, the last number tried for it. */
  const used = new Map<string, number>();
  return (dir, name, ext = '') => {
    const keyOf = (file: string) => `${dir}/${file}`.normalize().toLowerCase();
    let file = name + ext;
    const wanted = keyOf(file);
    for (let number = (used.get(wanted) ?? 1) + 1; used.has(keyOf(file)); number++) {
      file = `${name} (${number})${ext}`;
      used.set(wanted, number);
    }
    used.set(keyOf(file), 1);
    return file;
  };
}
