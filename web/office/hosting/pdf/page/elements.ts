import * as lucide from 'lucide-static';
import { drawingOf, lineIcon } from '../../../../widgets/icons/svg.ts';
import { type Text, text } from './texts.ts';

const ICONS: Readonly<Record<string, string>> = {
  outline: lucide.ListTree,
  previous: lucide.ChevronLeft,
  next: lucide.ChevronRight,
  up: lucide.ChevronUp,
  down: lucide.ChevronDown,
  minus: lucide.Minus,
  plus: lucide.Plus,
  search: lucide.Search,
  print: lucide.Printer,
  download: lucide.Download,
  close: lucide.X,
};

/** An element that the page is sure to have. */
export function element<Type extends HTMLElement = HTMLElement>(selector: string, within: ParentNode = document): Type {
  const found = within.querySelector<Type>(selector);
  if (!found) throw new Error(`The page has no ${selector}`);
  return found;
}

/** Names a control for everyone; a button with an icon gets that drawn. */
export function name(control: HTMLElement, label: Text): void {
  control.title = text(label);
  control.setAttribute('aria-label', text(label));
  const { icon } = control.dataset;
  if (icon) control.innerHTML = lineIcon(drawingOf(ICONS[icon] ?? ''));
}

/** Scrolls only the panel itself. The browser's own way would move the windows around the frame as well. */
export function showWithin(panel: HTMLElement, entry: HTMLElement): void {
  const place = panel.getBoundingClientRect();
  const box = entry.getBoundingClientRect();
  if (box.top < place.top) panel.scrollTop += box.top - place.top - 8;
  else if (box.bottom > place.bottom) panel.scrollTop += box.bottom - place.bottom + 8;
}
