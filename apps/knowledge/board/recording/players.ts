import { onScopeDispose, shallowReactive, shallowRef } from 'vue';
import type { CardMedia } from '../session/card-records.ts';

/** In seconds. The length is 0 until it is known. */
export interface Playback {
  at: number;
  length: number;
}

export type Players = ReturnType<typeof createPlayers>;

const finite = (seconds: number) => (Number.isFinite(seconds) ? seconds : 0);

/**
 * A recorder writes no length into its file. The player finds it out when it is sent to the end, and then begins anew.
 */
async function findLength(audio: HTMLAudioElement): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>();
  const check = () => Number.isFinite(audio.duration) && resolve();
  audio.addEventListener('durationchange', check);
  audio.currentTime = 1e101;
  await promise;
  audio.removeEventListener('durationchange', check);
  audio.currentTime = 0;
}

/** The players of a board's sound cards, of which one plays at a time. To be called in a scope that ends with the board. */
export function createPlayers(media: ReadonlyMap<string, CardMedia>) {
  const players = new Map<string, HTMLAudioElement>();
  const playbacks = shallowReactive(new Map<string, Playback>());
  /** Id of the card that plays, or empty. */
  const playing = shallowRef('');

  function playerOf(card: string): HTMLAudioElement | undefined {
    const { kind, url } = media.get(card) ?? {};
    if (kind !== 'audio' || !url) return undefined;
    const known = players.get(card);
    if (known?.dataset.url === url) return known;
    known?.pause();

    const audio = new Audio(url);
    audio.dataset.url = url;
    audio.preload = 'metadata';
    players.set(card, audio);
    playbacks.delete(card);
    let isReady = false;
    const publish = () => {
      if (isReady) playbacks.set(card, { at: audio.currentTime, length: finite(audio.duration) });
    };
    audio.addEventListener('loadedmetadata', async () => {
      if (!Number.isFinite(audio.duration)) await findLength(audio);
      isReady = true;
      publish();
    });
    audio.addEventListener('timeupdate', publish);
    audio.addEventListener('ended', () => {
      if (playing.value === card) playing.value = '';
    });
    return audio;
  }

  function pause(card: string): void {
    players.get(card)?.pause();
    if (playing.value === card) playing.value = '';
  }

  async function play(card: string): Promise<void> {
    const audio = playerOf(card);
    if (!audio) return;
    if (playing.value !== card) pause(playing.value);
    playing.value = card;
    // The browser may refuse, or the file be gone.
    await audio.play().catch(() => pause(card));
  }

  function seek(card: string, seconds: number): void {
    const audio = playerOf(card);
    if (!audio) return;
    audio.currentTime = Math.max(0, finite(seconds));
    playbacks.set(card, { at: audio.currentTime, length: finite(audio.duration) });
  }

  onScopeDispose(() => {
    for (const audio of players.values()) audio.pause();
    players.clear();
  });

  return {
    playing,
    /** Makes the card's player, so that its length is known before it plays. */
    prepare: (card: string) => void playerOf(card),
    playback: (card: string): Playback => playbacks.get(card) ?? { at: 0, length: 0 },
    toggle: (card: string) => (playing.value === card ? pause(card) : void play(card)),
    seek,
    playFrom(card: string, seconds: number): void {
      seek(card, seconds);
      if (playing.value !== card) void play(card);
    },
  };
}
