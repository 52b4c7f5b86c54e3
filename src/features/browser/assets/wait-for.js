/** Resolves once an element matches `selector`, or the rendered text contains `text`. The page's changes drive it. */
export default function waitFor({ kind, selector, text, ms }) {
  function isMet() {
    try {
      return kind === 'selector' ? document.querySelector(selector) !== null : document.body.innerText.includes(text);
    } catch {
      // There is no body yet, or the selector is no valid CSS.
      return false;
    }
  }

  return new Promise((resolve, reject) => {
    if (isMet()) return resolve();
    const observer = new MutationObserver(() => isMet() && end(resolve));
    const timer = setTimeout(() => end(() => reject(new Error('ostrel-wait-timeout'))), ms);
    function end(settle) {
      observer.disconnect();
      clearTimeout(timer);
      settle();
    }
    observer.observe(document, { childList: true, subtree: true, attributes: true, characterData: true });
  });
}
