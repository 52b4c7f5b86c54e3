/*
 * Builds the bar's buttons for cards that a model fills, cards that a model can work on, and web
 * links. Each of the three functions takes its services once in the set-up and returns a function
 * that reads the card's present state and gives the buttons for it. Nothing is changed until a
 * button's `run` hands the work to the generation or file services, so the list has to be built
 * again after the state changes.
 */
import { useTexts } from '../../texts/dictionary.ts';
import { useService } from '../../window/service.ts';
import { BOARD_FILES } from '../files/board-files.ts';
import { GENERATION } from '../generation/generation.ts';
import { hasOutput } from '../generation/outputs.ts';
import { useSurface } from '../gestures/surface.ts';
import { BOARDS } from '../session/boards.ts';
import type { ActionsOf, CardAction } from './card-action.ts';

/**
 * Lets the lists below write a button as `condition && {...}`; a condition must therefore be a
 * real boolean, since only `false` is dropped and not an empty string or undefined.
 */
const given = (actions: readonly (CardAction | false)[]) => actions.filter((action) => action !== false);

/** What can be done with what a card has made. */
export function useGenerationActions(): ActionsOf {
  const { board } = useSurface();
  const generation = useService(GENERATION);
  const files = useService(BOARD_FILES);
  const tr = useTexts();

  return (card) => {
    const { id, gen } = card;
    // While the card is being worked on it offers nothing here, so its output can't be cleared or
    // switched from these buttons in the middle of a run.
    if (!gen || generation.isWorking(board, card)) return [];
    const { root, mode, plain, text } = gen;
    const isFilled = hasOutput(card);
    // `listing` holds a single card id, or an empty string for none, so opening the list of one
    // card closes that of another.
    const isListed = generation.listing.value === id;
    return given([
      root !== undefined &&
        mode === 'ask' && {
          id: 'results',
          icon: 'folder',
          label: tr('canvasGenFiles'),
          on: isListed,
          run: () => (generation.listing.value = isListed ? '' : id),
        },
      root !== undefined &&
        mode !== 'ask' && {
          id: 'results-document',
          icon: 'folderOpen',
          label: tr('canvasGenOpenDoc'),
          run: () => files.openDocument(board, root),
        },
      isFilled && {
        id: 'plain',
        icon: 'focus',
        label: tr('canvasGenPlain'),
        on: plain === true,
        // Switching off writes undefined rather than false, so `plain` is either true or has no
        // value.
        run: () => generation.edit(board, id, { plain: plain ? undefined : true }),
      },
      (isFilled || Boolean(text ?? gen.sid)) && {
        id: 'clear',
        icon: 'eraser',
        label: tr('canvasGenClear'),
        run: () => generation.clear(board, id),
      },
    ]);
  };
}

/** What a model can do for a card that is there already. */
export function useModelActions(): ActionsOf {
  const { board } = useSurface();
  const { cardTexts } = useService(GENERATION);
  const { models } = useService(BOARDS);
  const tr = useTexts();

  return (card) => {
    const { id, type, text = '', entry } = card;
    // One busy state disables whichever of the buttons below the card gets, so a second job can't
    // be started from them while one runs.
    const disabled = cardTexts.isBusy(board, id);
    const { kind } = board.cards.media.get(id) ?? {};
    const note = board.cards.notes.get(id);
    // Text of nothing but spaces doesn't count, and neither does a text card that has a task or
    // carries material.
    const isMemo = type === 'text' && text.trim() !== '' && !card.material && !board.cards.tasks.has(id);
    // A file with a media kind isn't a document here: sounds and pictures have their own
    // conditions below.
    const isDocument = type === 'file' && entry !== undefined && !kind;
    return given([
      isMemo && {
        id: 'tidy',
        icon: 'sparkles',
        label: tr('canvasTidy'),
        disabled,
        run: () => cardTexts.tidyMemo(board, card),
      },
      isDocument && {
        id: 'tidy',
        icon: 'sparkles',
        label: tr('canvasTidy'),
        disabled,
        run: () => cardTexts.tidyDocument(board, card),
      },
      kind === 'audio' &&
        Boolean(note?.transcript) &&
        !note?.summary && {
          id: 'tidy',
          icon: 'sparkles',
          label: tr('canvasTidy'),
          disabled,
          run: () => cardTexts.tidySound(board, card),
        },
      kind === 'image' &&
        entry !== undefined &&
        models.hasVision.value && {
          id: 'describe',
          icon: 'captions',
          label: tr('canvasDescribe'),
          disabled,
          run: () => cardTexts.describePicture(board, card),
        },
    ]);
  };
}

/** Taking a web page into the base, which the user confirms. */
export function useWebActions(): ActionsOf {
  const { board } = useSurface();
  const { webPages } = useService(GENERATION);
  const tr = useTexts();

  return (card) => {
    // Without a task for the card, `status` is undefined, and the link gets its ordinary buttons.
    const { status } = board.cards.tasks.get(card.id) ?? {};
    if (card.type !== 'link') return [];
    const edit = {
      id: 'address',
      icon: 'pen',
      label: tr('canvasWebEdit'),
      run: () => webPages.edit(board, card),
    };
    const fetch = {
      id: 'fetch',
      icon: 'globe',
      label: tr('canvasFetch'),
      disabled: status === 'working',
      run: () => webPages.request(board, card),
    };
    // A waiting question replaces the other buttons until it is confirmed or rejected.
    if (status === 'confirm') {
      return [
        { id: 'confirm', icon: 'check', label: tr('canvasFetch'), run: () => webPages.confirm(board, card) },
        { id: 'reject', icon: 'close', label: tr('canvasReject'), run: () => webPages.reject(board, card) },
      ];
    }
    // Once the card's note names an entry, fetching is no longer offered and only the address can
    // be edited.
    return board.cards.notes.get(card.id)?.entryId ? [edit] : [edit, fetch];
  };
}
