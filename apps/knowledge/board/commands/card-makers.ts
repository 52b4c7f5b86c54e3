import type { Point } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { GEN_SIZE } from '../generation/sizes.ts';
import { REC_SIZE } from '../recording/file-recording.ts';
import { BOARD_OFF } from './features.ts';
import { placeGenerationCard, placeRecordingCard, placeWebCard, WEB_SIZE } from './making-cards.ts';

/** A card that begins something when it is placed, such as a recording. */
export interface CardMaker {
  /** The tool's name in the toolbar. */
  id: 'record' | 'web' | 'image';
  icon: string;
  label: 'canvasRecord' | 'canvasWeb' | 'canvasGen';
  key?: string;
  size: { width: number; height: number };
  /** Places it with its top left corner at the point, or in the middle of the view. */
  place(surface: BoardSurface, at?: Point): unknown;
}

/** Every kind, in the order in which the toolbar and the menus offer them. */
export const CARD_MAKERS: readonly CardMaker[] = [
  { id: 'record', icon: 'mic', label: 'canvasRecord', key: 'M', size: REC_SIZE, place: placeRecordingCard },
  { id: 'web', icon: 'globe', label: 'canvasWeb', key: 'W', size: WEB_SIZE, place: placeWebCard },
  { id: 'image', icon: 'wand', label: 'canvasGen', key: 'I', size: GEN_SIZE.image, place: placeGenerationCard },
];

export const offeredMakers = () => CARD_MAKERS.filter(({ id }) => !BOARD_OFF.has(id));
