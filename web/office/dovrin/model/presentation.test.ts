/*
 * Checks that an undo ends a run of joined typing, using decks told apart only by firstNumber.
 */
import { expect, test } from 'vitest';
import type { Deck } from './deck.ts';
import { Presentation } from './presentation.ts';

test('Redo leads nowhere once something else was typed, and that is undone by itself', () => {
  const deck = (firstNumber: number) => ({ slides: [], firstNumber }) as unknown as Deck;
  const presentation = new Presentation(deck(0));
  presentation.change('Typing', () => deck(1), { joins: 'typing' });
  presentation.change('Bold', () => deck(2));
  presentation.undo();
  // The undo took "typing" off the first step, so this opens a new one and clears the redo list.
  presentation.change('Typing', () => deck(3), { joins: 'typing' });
  expect(presentation.redo()).toBe(false);
  presentation.undo();
  expect(presentation.deck.firstNumber).toBe(1);
});
