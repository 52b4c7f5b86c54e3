import { h } from '../../suite/core/dom.ts';

/** The part of a function's name before the caret, where a formula may have one. */
const STARTED = /^=(?:.*[-+*/^&=<>(,;:{\s])?([a-z][a-z0-9.]*)$/is;
const MOST = 8;

/** Offers the names of functions while a formula is typed. */
export class Completion {
  readonly element = h('div', { class: 'grid-completion', role: 'listbox', translate: 'no', hidden: true });
  private readonly names: readonly string[];
  private readonly take: (name: string, typed: number) => void;
  private found: readonly string[] = [];
  private chosen = 0;
  private typed = 0;

  /** `take` puts a name in place of as many letters before the caret. */
  constructor(names: readonly string[], take: (name: string, typed: number) => void) {
    this.names = names;
    this.take = take;
  }

  get isOpen(): boolean {
    return !this.element.hidden;
  }

  close(): void {
    this.element.hidden = true;
  }

  update(before: string): void {
    const started = STARTED.exec(before)?.[1]?.toUpperCase() ?? '';
    this.typed = started.length;
    this.found = started
      ? this.names.filter((name) => name.startsWith(started) && name !== started).slice(0, MOST)
      : [];
    this.chosen = 0;
    this.element.hidden = this.found.length === 0;
    this.render();
  }

  private render(): void {
    const rows = this.found.map((name, i) =>
      h('div', {
        role: 'option',
        text: name,
        'aria-selected': String(i === this.chosen),
        onpointerdown: (event: PointerEvent) => {
          event.preventDefault();
          this.take(name, this.typed);
        },
      }),
    );
    this.element.replaceChildren(...rows);
  }

  /** True when the key was for the list. */
  key(event: KeyboardEvent): boolean {
    if (!this.isOpen) return false;
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (by !== undefined) {
      this.chosen = (this.chosen + by + this.found.length) % this.found.length;
      this.render();
      return true;
    }
    if (event.key === 'Escape') {
      this.close();
      return true;
    }
    const name = this.found[this.chosen];
    if (event.key !== 'Tab' || name === undefined) return false;
    this.take(name, this.typed);
    return true;
  }
}
