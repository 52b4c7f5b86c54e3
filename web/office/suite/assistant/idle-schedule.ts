import { IDLE_STAGES, pickIdle, type PoseName } from './poses/library.ts';
import { lerp } from './timing.ts';

const ALL = [...new Set(IDLE_STAGES.flatMap(({ pool }) => pool))];

/** What he does when nobody needs him: the more, the longer nobody has been there. Times are seconds of the clock. */
export class IdleSchedule {
  #activeAt = 0;
  #restingSince = 0;
  #chance = Math.random();
  #recent: PoseName[] = [];

  /** The user has been there. */
  userActive(clock: number): void {
    this.#activeAt = clock;
  }

  /** He has just become free. */
  rest(clock: number): void {
    this.#restingSince = clock;
  }

  /** The pose that is due, if any. It isn't due again before he has rested. */
  due(clock: number): PoseName | undefined {
    const inactive = clock - this.#activeAt;
    const { pause, pool } = IDLE_STAGES.findLast(({ after }) => after <= inactive) ?? IDLE_STAGES[0];
    if (clock < this.#restingSince + lerp(pause[0], pause[1], this.#chance)) return undefined;
    const name = pickIdle(pool, this.#recent, Math.random());
    this.#recent = [name, ...this.#recent].slice(0, 2);
    this.#chance = Math.random();
    return name;
  }

  /** Whatever he likes. */
  any(): PoseName {
    return pickIdle(ALL, this.#recent, Math.random());
  }
}
