import { games } from './play.ts';
import { manners } from './manners.ts';
import { pointers } from './pointing.ts';
import type { PoseEntry } from './pose-entry.ts';
import { work } from './work.ts';

const entries = { ...manners, ...work, ...pointers, ...games };
export type PoseName = keyof typeof entries;

/** Everything that he can do, by name. */
export const scoutPoses: Readonly<Record<string, PoseEntry>> = entries;

const names = Object.keys(entries) as PoseName[];
export const ACTIONS: readonly PoseName[] = names.filter((name) => !scoutPoses[name]?.extra);
export const EXTRAS: readonly PoseName[] = names.filter((name) => scoutPoses[name]?.extra);

/** What is no trick to show off: coming and going, pointing at nothing, and what stands for something that happened. */
export const NO_TRICKS: readonly string[] = names.filter((name) => {
  const { cat, loop } = entries[name] as PoseEntry;
  return (
    loop ||
    cat === 'pointing' ||
    ['Show', 'Greeting', 'Hide', 'GoodBye', 'Alert', 'Sad', 'IdleFingerTap', 'IdleLookAround'].includes(name)
  );
});

/** Pose names by the further names that poses go by. */
export const ALIASES: ReadonlyMap<string, string> = new Map(
  names.flatMap((name) => (scoutPoses[name]?.office ?? []).map((alias) => [alias, name])),
);

/** Played by this name, he does whatever he likes. */
export const ANY_IDLE = 'msoAnimationIdle';
/** The idle pose that goes on until somebody needs him. */
export const ASLEEP: PoseName = 'IdleSnooze';

interface IdleStage {
  /** Seconds without a sign of the user. */
  after: number;
  /** The shortest and the longest pause between two poses. */
  pause: readonly [number, number];
  pool: readonly PoseName[];
}

/** Hardly anything while somebody works, games when they pause, and sleep in the end. */
export const IDLE_STAGES: readonly [IdleStage, ...IdleStage[]] = [
  { after: 0, pause: [35, 70], pool: ['IdleLookAround', 'IdleScratch', 'IdleLookAround'] },
  { after: 45, pause: [22, 45], pool: ['IdleLookAround', 'IdleScratch', 'Read', 'IdleFingerTap', 'IdleTyping'] },
  {
    after: 120,
    pause: [18, 40],
    pool: ['IdleRopePile', 'Read', 'IdleJuggle', 'IdleSketch', 'IdleFingerTap', 'ChaseTail'],
  },
  { after: 300, pause: [4, 10], pool: [ASLEEP] },
];

/** One of the pool by chance (0 to 1), and none of the recent ones unless there is nothing else. */
export function pickIdle(pool: readonly PoseName[], recent: readonly string[], chance: number): PoseName {
  const fresh = pool.filter((name) => !recent.includes(name));
  const choice = fresh.length > 0 ? fresh : pool;
  return choice[Math.min(choice.length - 1, Math.floor(chance * choice.length))] ?? ASLEEP;
}
