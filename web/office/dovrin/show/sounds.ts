import { media } from '../../suite/files/media.ts';
import { partContext } from '../../suite/drawing/read/context.ts';
import type { Slide } from '../model/deck.ts';

/** The file that a slide's part names by a relationship. */
export const soundOf = ({ source }: Slide, id: string): string | null | undefined =>
  source && partContext(source.pkg, source.part).media?.(id);

/** The sounds of a show that belong to no object: those of transitions, of links, and of single effects. */
export class Sounds {
  private readonly playing = new Set<HTMLAudioElement>();

  play(file: string | null | undefined, loops = false): void {
    if (!file) return;
    const sound = new Audio(media.url(file));
    sound.loop = loops;
    this.playing.add(sound);
    sound.addEventListener('ended', () => this.playing.delete(sound));
    // A sound that the browser can't play is missed by the ears alone.
    sound.play().catch(() => this.playing.delete(sound));
  }

  stop(): void {
    for (const sound of this.playing) sound.pause();
    this.playing.clear();
  }
}
