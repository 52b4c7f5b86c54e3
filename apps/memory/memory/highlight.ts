const SKIPPED = new Set(['CODE', 'PRE', 'MARK', 'SCRIPT', 'STYLE']);

/** Marks every place in the text of an element that matches the query. */
export function highlightInEl(el: Element, query: string): void {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return;
  const walker = document.createTreeWalker(el, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    node instanceof Element
      ? SKIPPED.has(node.tagName)
        ? NodeFilter.FILTER_REJECT
        : NodeFilter.FILTER_SKIP
      : NodeFilter.FILTER_ACCEPT,
  );
  const texts: Text[] = [];
  while (walker.nextNode()) if (walker.currentNode instanceof Text) texts.push(walker.currentNode);
  for (const node of texts) markIn(node, wanted);
}

function markIn(node: Text, wanted: string): void {
  const lower = node.data.toLowerCase();
  // Some letters change their length with their case, and then the places don't agree.
  if (lower.length !== node.data.length || !lower.includes(wanted)) return;
  const pieces: (string | Element)[] = [];
  let end = 0;
  for (let at = 0; (at = lower.indexOf(wanted, end)) >= 0; end = at + wanted.length) {
    const mark = document.createElement('mark');
    mark.textContent = node.data.slice(at, at + wanted.length);
    pieces.push(node.data.slice(end, at), mark);
  }
  node.replaceWith(...pieces, node.data.slice(end));
}
