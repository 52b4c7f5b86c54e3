/*
 * Builds the bar's buttons for recordings and other media. A text card gets the controls of a
 * recording in progress or the retry of a failed one, while a file card gets download and, for a
 * sound, transcript, transcription and playback as well. The transcript button and transcription
 * both work through the shared `panel`, which holds one open panel at a time.
 */
import { useShell } from '../../../../web/app-kit/shell.ts';
import { useTexts } from '../../texts/dictionary.ts';
import { useService } from '../../window/service.ts';
import { useActions } from '../commands/actions.ts';
import { useSurface } from '../gestures/surface.ts';
import { RECORDINGS } from '../recording/recordings.ts';
import type { ActionsOf, CardAction } from './card-action.ts';

/** What can be done with a recording, while it is made and afterwards. */
export function useSoundActions(): ActionsOf {
  const { board } = useSurface();
  const { panel } = useActions();
  const { os } = useShell();
  const recordings = useService(RECORDINGS);
  const tr = useTexts();
  const { players, transcripts } = recordings.soundsOf(board);

  function textAction(card: string): CardAction {
    // The name alone isn't enough: the panel may be open for another card, and pressing then
    // switches it to this one instead of closing it.
    const on = panel.value?.name === 'recording' && panel.value.card === card;
    const run = () => (panel.value = on ? null : { name: 'recording', card, tab: 'text' });
    return { id: 'transcript', icon: 'fileText', label: tr('canvasRecPanel'), run, on };
  }

  function whileRecording(card: string): CardAction[] {
    const recording = recordings.of(board, card);
    const { kind, status, saveAgain } = board.cards.tasks.get(card) ?? {};
    // Comes before the check for a recording, so a failed one can be retried even when no
    // recording is left. If the task has `saveAgain`, that runs instead of starting a new
    // recording.
    if (kind === 'record' && status === 'error') {
      const label = tr(saveAgain ? 'canvasRecSaveAgain' : 'canvasRecRetry');
      return [{ id: 'retry', icon: 'repeat', label, run: saveAgain ?? (() => recordings.begin(board, card)) }];
    }
    // An ordinary text card ends here, with no buttons.
    if (!recording) return [];
    const isPaused = status === 'paused';
    const label = tr(isPaused ? 'canvasRecResume' : 'canvasRecPause');
    return [
      textAction(card),
      { id: 'pause', icon: isPaused ? 'mic' : 'pause', label, run: recording.togglePause },
      { id: 'stop', icon: 'square', label: tr('canvasRecStop'), run: recording.stop },
    ];
  }

  return ({ id, type }) => {
    if (type === 'text') return whileRecording(id);
    const media = board.cards.media.get(id);
    if (type !== 'file' || !media?.path || media.kind === 'file') return [];
    const download = { id: 'download', icon: 'download', label: tr('canvasDownload') };
    const downloading = { ...download, run: () => os.download(media.path, media.name) };
    // Pictures and other media that aren't sounds can only be downloaded here.
    if (media.kind !== 'audio') return [downloading];

    const isPlaying = players.playing.value === id;
    // Holds the one transcript being written: it disables the button on all sounds of the board,
    // but shows it as on only for the card concerned.
    const { writing } = transcripts;
    return [
      textAction(id),
      {
        id: 'transcribe',
        icon: 'captions',
        label: tr(transcripts.hasText(id) ? 'canvasTranscribeAgain' : 'canvasTranscribe'),
        disabled: writing.value !== null,
        on: writing.value?.card === id,
        run() {
          // Set outright rather than toggled, so a panel that is already open stays open.
          panel.value = { name: 'recording', card: id, tab: 'text' };
          transcripts.request(id, 'text');
        },
      },
      {
        id: 'play',
        icon: isPlaying ? 'pause' : 'play',
        label: tr(isPlaying ? 'canvasPlayPause' : 'canvasPlay'),
        run: () => players.toggle(id),
      },
      downloading,
    ];
  };
}
