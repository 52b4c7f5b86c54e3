const LEAST_PADDING = 8;

/** Width of what a child of the ribbon's bar really shows: a strip of tabs is wider than its tabs. */
function shownWidth(child: HTMLElement): number {
  const tabs = child.matches('.rb-tabs')
    ? [...child.children].filter((tab) => tab.getBoundingClientRect().width > 0)
    : [];
  const [first, last] = [tabs[0], tabs.at(-1)];
  if (!first || !last) return child.offsetWidth;
  const style = getComputedStyle(child);
  const padding = Number.parseFloat(style.paddingLeft) + Number.parseFloat(style.paddingRight);
  return last.getBoundingClientRect().right - first.getBoundingClientRect().left + (padding || 0);
}

/** Keeps the tabs of the ribbon in the middle as long as there is room. */
export function alignRibbon(win: Window = window): void {
  const { document } = win;
  const ribbon = document.querySelector('.ribbon');
  if (!ribbon) return;
  let measured: Element | null = null;

  function align(): void {
    const bar = document.querySelector<HTMLElement>('.rb-bar');
    const groups = document.querySelector<HTMLElement>('.rb-groups');
    if (!bar || !groups) return;
    if (groups !== measured) {
      if (measured) sizes.unobserve(measured);
      measured = groups;
      sizes.observe(groups);
    }
    const number = (value: string) => Number.parseFloat(value) || 0;
    const children = [...bar.children] as HTMLElement[];
    const needed = children.reduce(
      (sum, child) => {
        const { marginLeft, marginRight } = getComputedStyle(child);
        return sum + shownWidth(child) + number(marginLeft) + number(marginRight);
      },
      number(getComputedStyle(bar).columnGap) * (children.length - 1) + 2,
    );
    const margin = number(getComputedStyle(groups).marginLeft);
    const padding = Math.max(LEAST_PADDING, Math.min(margin, (bar.clientWidth - needed) / 2));
    bar.style.setProperty('--v-rb-pad', `${padding}px`);
  }

  const sizes = new ResizeObserver(align);
  sizes.observe(document.documentElement);
  new MutationObserver(align).observe(ribbon, { childList: true, subtree: true });
  align();
}

/** Keeps the status bar's texts clear of the view buttons that lie over it. */
export function dockViewBar(win: Window = window): void {
  const views = win.document.querySelector<HTMLElement>('.viewbar');
  const status = win.document.querySelector<HTMLElement>('.statusbar');
  if (!views || !status || views.hidden) return;
  const dock = () => {
    const width = Math.ceil(views.getBoundingClientRect().width);
    status.style.paddingLeft = width > 12 ? `${width + 12}px` : '';
  };
  dock();
  requestAnimationFrame(dock);
  if ('ResizeObserver' in globalThis) new ResizeObserver(dock).observe(views);
}
