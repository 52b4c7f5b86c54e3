/** A heading such as "第一章 总则", which the house style sets apart. */
export function isHalvornChapterHeading(text: string): boolean {
  return /^第[一二三四五六七八九十百千零〇\d]+[章节编]/.test(text.replace(/^\s*#*\s*/, ''));
}

export function markChapters(root: ParentNode): void {
  for (const heading of root.querySelectorAll('h1')) {
    heading.classList.toggle('odoc-chapter', isHalvornChapterHeading(heading.textContent));
  }
}
