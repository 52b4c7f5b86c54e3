import { h } from '../core/dom.ts';
import { clamp, fmtNum } from './timing.ts';

export type Choice<T> = string | { label: string; value?: T };

export interface SpeechOptions<T> {
  choices?: readonly Choice<T>[];
  /** Stays until it is closed. */
  hold?: boolean;
  /** Milliseconds until it closes by itself, in place of the time that it takes to read. */
  timeout?: number;
}

/** The choice that was made; true after a text that had its time; false or, with choices offered, null when closed. */
export type SpeechResult<T> = T | string | boolean | null;

/** Where the character is. Lengths are pixels. */
export interface BalloonPlace {
  /** The head, from the character's left edge. */
  headX: number;
  tipY: number;
  height: number;
  /** The character's own corner in the window. */
  x: number;
  y: number;
  /** What the balloon stays within. */
  from: number;
  to: number;
}

const TOKEN_MS = 70;
const px = (length: number) => `${fmtNum(length)}px`;

/** What the character says, and the answers that it offers. */
export class ScoutBalloon {
  readonly element: HTMLElement;
  readonly #text = h('div', { class: 'scout-text' });
  readonly #choices = h('div', { class: 'scout-choices', role: 'group', hidden: true });
  readonly #changed: () => void;
  #close: ((result?: unknown) => void) | null = null;
  #pick: ((index: number) => void) | null = null;

  /** The text is still being said. */
  isTalking = false;
  /** From the head: to the left (-1) or right (1), and above (1) or below (-1). */
  side = 0;
  above = 1;

  /** `changed` hears that the balloon has opened, closed or said all. */
  constructor(changed: () => void) {
    this.#changed = changed;
    this.element = h('div', { class: 'scout-balloon', role: 'status' }, this.#text, this.#choices);
    this.element.addEventListener('click', ({ target }) => {
      const index = (target as Element).closest('button')?.dataset.i;
      if (index !== undefined) this.#pick?.(Number(index));
      else if (!this.#pick) this.close();
    });
    this.element.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      this.close();
    });
  }

  get isOpen(): boolean {
    return this.#close !== null;
  }

  close(): void {
    this.#close?.();
  }

  /** Says the text word by word, or at once when `isCalm`, and settles when the balloon has closed. */
  speak<T>(
    text: string,
    options: SpeechOptions<T>,
    place: () => BalloonPlace,
    isCalm: boolean,
  ): Promise<SpeechResult<T>> {
    const choices = (options.choices ?? []).map((choice) => {
      const { label, value } = typeof choice === 'string' ? { label: choice, value: undefined } : choice;
      return { label, value: value ?? label };
    });
    const buttons = choices.map(({ label }, i) => h('button', { type: 'button', 'data-i': i, translate: 'no' }, label));
    this.#choices.replaceChildren(...buttons);
    this.element.classList.toggle('has-choices', choices.length > 0);
    this.#place(text, choices.length > 0, place());
    this.#text.textContent = '';
    this.#choices.hidden = true;
    this.element.setAttribute('aria-busy', 'true');
    this.element.classList.add('is-on');

    return new Promise((resolve) => {
      const words = text.match(/\s+|\S+/g) ?? [];
      let said = 0;
      let closing = 0;
      const complete = () => {
        clearInterval(typing);
        this.isTalking = false;
        this.#text.textContent = text;
        this.#choices.hidden = choices.length === 0;
        this.element.removeAttribute('aria-busy');
        this.#changed();
        if (choices.length > 0 || options.hold) return;
        closing = window.setTimeout(() => close(true), options.timeout ?? 1800 + 38 * text.length);
      };
      const typing = window.setInterval(() => {
        this.#text.textContent += words[said] ?? '';
        said += 1;
        if (said >= words.length) complete();
      }, TOKEN_MS);
      const close = (result: SpeechResult<T>) => {
        clearInterval(typing);
        clearTimeout(closing);
        this.isTalking = false;
        this.#close = null;
        this.#pick = null;
        this.element.classList.remove('is-on');
        this.#changed();
        resolve(result);
      };
      this.#close = () => close(choices.length > 0 ? null : false);
      this.#pick = choices.length > 0 ? (index) => close(choices[index]?.value ?? null) : null;
      this.isTalking = true;
      this.#changed();
      if (isCalm) complete();
    });
  }

  /** Measures the whole text, so that the balloon keeps its place and size while it is being said. */
  #place(text: string, hasChoices: boolean, { headX, tipY, height, x, y, from, to }: BalloonPlace): void {
    const { style, classList } = this.element;
    this.#text.textContent = text;
    this.#choices.hidden = !hasChoices;
    Object.assign(style, { width: '', left: '0', top: '0', bottom: 'auto' });
    classList.remove('is-below');
    const width = Math.ceil(this.element.offsetWidth);
    const tall = this.element.offsetHeight;
    let left = headX - 0.62 * width;
    if (x + left < from) left = from - x;
    else if (x + left + width > to) left = to - x - width;
    const isAbove = y + tipY - tall - 12 >= 8;
    classList.toggle('is-below', !isAbove);
    Object.assign(style, {
      width: px(width),
      left: px(left),
      top: isAbove ? 'auto' : px(height - 6),
      bottom: isAbove ? px(height - tipY + 12) : 'auto',
    });
    style.setProperty('--scout-tip', px(clamp(headX - left, 16, width - 16)));
    this.side = clamp((left + width / 2 - headX) / 90, -1, 1);
    this.above = isAbove ? 1 : -1;
  }
}
