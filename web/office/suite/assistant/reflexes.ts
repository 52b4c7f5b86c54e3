const BLINK = 0.2;
const SWAY = 3.2;

/** Blinks and sways of the tail, which come by themselves now and then. Times are seconds of the clock. */
export class Reflexes {
  #nextBlink = 1.2 + 2 * Math.random();
  #blinkAt = -9;
  #nextSway = 6 + 10 * Math.random();
  #swayAt = -99;

  /** Begins what is due. A sway that may not be is left out. */
  follow(clock: number, maySway: () => boolean): void {
    if (clock >= this.#nextBlink) {
      this.#blinkAt = clock;
      this.#nextBlink = clock + (Math.random() < 0.1 ? 0.32 : 4 + 5 * Math.random());
    }
    if (clock >= this.#nextSway) {
      if (maySway()) this.#swayAt = clock;
      this.#nextSway = clock + SWAY + 8 + 14 * Math.random();
    }
  }

  sinceBlink(clock: number): number {
    return clock - this.#blinkAt;
  }

  sinceSway(clock: number): number {
    return clock - this.#swayAt;
  }

  isBlinking(clock: number): boolean {
    return this.sinceBlink(clock) < BLINK;
  }

  isSwaying(clock: number): boolean {
    return this.sinceSway(clock) < SWAY;
  }

  untilNext(clock: number): number {
    return Math.min(this.#nextBlink, this.#nextSway) - clock;
  }
}
