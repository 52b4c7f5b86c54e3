export interface Animated {
  /** One frame: the animation goes on by `step` seconds, and the clock by `clockStep`. */
  tick: (step: number, clockStep: number) => void;
  /** Lets time pass in which nothing was drawn. */
  advance: (seconds: number) => void;
  /** Milliseconds until the next frame is due. */
  wait: () => number;
}

const LONGEST_SLEEP = 1000;
/** After a long gap an animation goes on where it was, and doesn't jump. */
const LONGEST_STEP = 0.15;

/** One clock for all characters of a page. It sleeps while none of them moves. */
class ScoutTicker {
  readonly #scheduled = new Set<Animated>();
  #frame = 0;
  #timer = 0;
  #last = 0;
  #isTicking = false;

  schedule(character: Animated): void {
    if (this.#isTicking) {
      this.#scheduled.add(character);
      return;
    }
    const now = performance.now();
    if (this.#timer) {
      clearTimeout(this.#timer);
      this.#timer = 0;
      for (const asleep of this.#scheduled) asleep.advance((now - this.#last) / 1000);
      this.#last = now;
    } else if (!this.#frame) this.#last = now;
    this.#scheduled.add(character);
    this.#requestFrame();
  }

  unschedule(character: Animated): void {
    this.#scheduled.delete(character);
  }

  #requestFrame(): void {
    if (!this.#frame) this.#frame = requestAnimationFrame((stamp) => this.#draw(stamp));
  }

  #draw(stamp: number): void {
    this.#frame = 0;
    const passed = Math.max(0, (stamp - this.#last) / 1000);
    this.#last = stamp;
    this.#isTicking = true;
    try {
      for (const character of this.#scheduled) character.tick(Math.min(LONGEST_STEP, passed), passed);
    } finally {
      this.#isTicking = false;
    }
    if (this.#scheduled.size === 0) return;
    const wait = Math.min(LONGEST_SLEEP, ...Array.from(this.#scheduled, (character) => character.wait()));
    if (wait <= 0) {
      this.#requestFrame();
      return;
    }
    this.#timer = setTimeout(() => {
      this.#timer = 0;
      this.#requestFrame();
    }, wait) as unknown as number;
  }
}

export const scoutTicker = new ScoutTicker();
