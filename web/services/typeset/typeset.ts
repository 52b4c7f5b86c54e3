import { isWebUrl } from '../../../src/common/urls.ts';
import { loadLib } from '../libs/load-lib.ts';
import { makeQrSvg } from '../managed/qr.ts';
import { addCopyButtons } from './copy-buttons.ts';
import { DIAGRAM_BLOCKS, typesetDiagramsIn } from './diagrams.ts';
import { holdsMath, typesetMathIn } from './math.ts';

const CODE_BLOCKS = 'pre code[class^="lang-"]:not(.lang-mermaid, .lang-qr, .hljs)';
const QR_BLOCKS = 'pre code.lang-qr';

/**
 * Finishes rendered Markdown in place: formulas, highlighted code, diagrams and QR codes. It loads only the
 * libraries that the content needs and does no work twice, so a streaming view may call it again and again.
 */
export async function typesetEl(root?: Element | null): Promise<void> {
  if (!root) return;
  addCopyButtons(root);
  await Promise.all([
    holdsMath(root) && loadLib('katex').then((katex) => typesetMathIn(root, katex)),
    highlight([...root.querySelectorAll(CODE_BLOCKS)]),
    root.querySelector(DIAGRAM_BLOCKS) && typesetDiagramsIn(root),
    typesetQrIn(root),
  ]);
}

async function highlight(blocks: Element[]): Promise<void> {
  if (blocks.length === 0) return;
  const hljs = await loadLib('hljs');
  for (const code of blocks) {
    const language = [...code.classList].find((name) => name.startsWith('lang-'))?.slice('lang-'.length);
    if (!language || !hljs.getLanguage(language)) continue;
    code.innerHTML = hljs.highlight(code.textContent, { language, ignoreIllegals: true }).value;
    code.classList.add('hljs');
  }
}

async function typesetQrIn(root: Element): Promise<void> {
  for (const code of root.querySelectorAll(QR_BLOCKS)) {
    const text = code.textContent.trim();
    if (!text) continue;
    const block = code.closest('pre');
    try {
      block?.replaceWith(await qrBox(text));
    } catch {
      // The text stays on show, where it can still be copied.
      block?.classList.add('qr-error');
    }
  }
}

async function qrBox(text: string): Promise<HTMLElement> {
  // The lowest level of correction needs the fewest modules, which keeps a long link easy to scan.
  const innerHTML = await makeQrSvg(text, { ecLevel: 'L', cellSize: 5 });
  const box = Object.assign(document.createElement('div'), { className: 'qr-box', innerHTML });
  if (isWebUrl(text)) {
    const link = { className: 'qr-link', href: text, textContent: text, target: '_blank', rel: 'noopener noreferrer' };
    box.append(Object.assign(document.createElement('a'), link));
  }
  return box;
}
