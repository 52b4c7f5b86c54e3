/**
 * Resolves once an element matches `selector`, or the rendered text contains `text`, in the page or in a frame of its own
 * origin. The page's changes drive it; those inside frames are looked for.
 */
export default function waitFor({ kind, selector, text, ms }) {
  function isMetIn(page) {
    const here = kind === 'selector' ? page.querySelector(selector) !== null : page.body.innerText.includes(text);
    return here || [...page.querySelectorAll('iframe, frame')].some((frame) => isMet(frame.contentDocument));
  }
  function isMet(page) {
    try {
      return page !== null && isMetIn(page);
    } catch {
      // There is no body yet, or the selector is no valid CSS.
      return false;
    }
  }

  return new Promise((resolve, reject) => {
    if (isMet(document)) return resolve();
    const look = () => isMet(document) && end(resolve);
    const observer = new MutationObserver(look);
    const framesTimer = setInterval(() => document.querySelector('iframe, frame') && look(), 250);
    const timer = setTimeout(() => end(() => reject(new Error('ostrel-wait-timeout'))), ms);
    function end(settle) {
      observer.disconnect();
      clearInterval(framesTimer);
      clearTimeout(timer);
      settle();
    }
    observer.observe(document, { childList: true, subtree: true, attributes: true, characterData: true });
  });
}
