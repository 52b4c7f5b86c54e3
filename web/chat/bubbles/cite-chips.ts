import type { ChatItem } from '../turn/items.ts';
import {
  type Cite,
  citeChipText,
  citeFileIcon,
  citeHoverBody,
  type CiteMeta,
  citeSpans,
  enrichCite,
  type InlineCite,
  isKnownCite,
} from './citations.ts';
import { useBubbleServices } from './services.ts';

export interface BubbleProps {
  text?: string;
  /** The conversation, for its citation cards. */
  citeItems?: readonly ChatItem[];
  citeMeta?: readonly CiteMeta[];
  /** `citeStamp` of the two, which a list works out once for all its bubbles. */
  stamp?: string;
}

/** Turns the citations in rendered Markdown into chips, which `onJump` opens. */
export function useCiteChips(props: BubbleProps, onJump: (cite: Cite) => void) {
  const { t, icon } = useBubbleServices();

  function citeOf({ dataset: { kb, id, chunk, ref } }: HTMLElement): Cite {
    return enrichCite({ kb, id, chunk, ref }, props.citeItems, props.citeMeta);
  }

  const citeHoverTitle = (cite: Cite) => `${citeChipText(cite) || t('knowledgeOpen')} · ${citeHoverBody(cite)}`;

  /** A chip without a title stays hidden rather than show the raw reference. */
  function paintCite(chip: HTMLElement): void {
    const cite = citeOf(chip);
    const text = citeChipText(cite);
    chip.hidden = !text;
    // The icon stays on the line where the name begins.
    const [first = '', ...rest] = text;
    const start = Object.assign(document.createElement('span'), { className: 'cv-cite-start' });
    start.innerHTML = `<span class="ico" aria-hidden="true">${icon(citeFileIcon(cite))}</span>`;
    start.append(first);
    chip.replaceChildren(...(text ? [start, rest.join('')] : []));
    chip.title = citeHoverTitle(cite);
    chip.setAttribute('aria-label', chip.title);
  }

  function createChip({ kb, id, chunk, ref }: InlineCite): HTMLElement {
    const chip = Object.assign(document.createElement('a'), { href: '#', className: 'kb-cite cv-cite' });
    Object.assign(chip.dataset, { kb, id, chunk: chunk ?? '', ref });
    chip.addEventListener('click', (event) => {
      event.preventDefault();
      const cite = citeOf(chip);
      if (citeChipText(cite)) onJump(cite);
    });
    paintCite(chip);
    return chip;
  }

  function linkifyCites(root: HTMLElement): void {
    for (const node of textNodesOf(root)) {
      const spans = citeSpans(node.data).filter((span) => isKnownCite(span, props.citeItems, props.citeMeta));
      if (spans.length === 0 || node.parentElement?.closest('code, pre, a, .math')) continue;
      for (const span of spans.reverse()) {
        const written = node.splitText(span.index);
        written.splitText(span.ref.length);
        written.replaceWith(createChip(span));
      }
    }
  }

  /** Brings the chips up to date with new citation data, and leaves the rest of the rendering alone. */
  function retitleCites(root: HTMLElement): void {
    root.querySelectorAll<HTMLElement>('.cv-cite').forEach(paintCite);
    linkifyCites(root);
  }

  return { linkifyCites, retitleCites };
}

function textNodesOf(root: HTMLElement): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const nodes: Text[] = [];
  for (let node = walker.nextNode(); node instanceof Text; node = walker.nextNode()) nodes.push(node);
  return nodes;
}
