/** The first element that matches, in the page or else in a frame of its own origin; null without one. */
export default function querySelector(selector) {
  function search(root) {
    const found = root.querySelector(selector);
    if (found) return found;
    for (const { contentDocument } of root.querySelectorAll('iframe, frame')) {
      const inner = contentDocument && search(contentDocument);
      if (inner) return inner;
    }
    return null;
  }
  return search(document);
}
