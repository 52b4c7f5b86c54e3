import { t } from '../../core/i18n/translate.ts';
import { copyText } from '../../widgets/clipboard.ts';
import { icon } from '../../widgets/icons/icons.ts';
import { notify } from '../notices/notify.ts';

/** In Markdown, that is: a file that is shown as text is no block of code. */
const CODE_BLOCKS = '.md pre > code:not(.lang-mermaid, .lang-qr)';
const CONFIRMED_MS = 1500;

/** Gives each block of code a button that copies it. */
export function addCopyButtons(root: Element): void {
  for (const code of root.querySelectorAll(CODE_BLOCKS)) {
    const block = code.parentElement;
    if (!block || block.parentElement?.classList.contains('code-box')) continue;
    // A box around the block, because what lies inside scrolls away with long lines.
    const box = Object.assign(document.createElement('div'), { className: 'code-box' });
    block.replaceWith(box);
    box.append(block, copyButton(code));
  }
}

function copyButton(code: Element): HTMLButtonElement {
  const label = t('msgActionCopy');
  const button = Object.assign(document.createElement('button'), {
    type: 'button',
    className: 'code-copy',
    title: label,
  });
  const show = (name: string) => (button.innerHTML = icon(name));
  button.ariaLabel = label;
  button.addEventListener('click', () => {
    copyText(code.textContent).then(
      () => {
        show('check');
        setTimeout(show, CONFIRMED_MS, 'copy');
      },
      () => notify(t('clipboardUnavailable'), '', { type: 'error' }),
    );
  });
  show('copy');
  return button;
}
