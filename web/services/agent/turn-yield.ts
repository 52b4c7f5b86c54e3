import type { DeliveredFile } from '../../../src/common/message/record.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { TURN_EVENTS } from '../../../src/common/protocol/names.ts';
import type { TurnEndPayload } from '../../../src/common/protocol/payloads/turn.ts';
import { fileUrl } from '../files/file-urls.ts';

/** A file that a tool produced, with a URL that an image or a fetch can use as it is. */
export interface AskFile extends DeliveredFile {
  url: string;
}

export interface AskTool {
  name: string;
  ok: boolean;
  file: AskFile | null;
  callId: string;
}

/** What has been seen of one turn. */
export interface TurnYield {
  /** The user's message that began the turn. */
  question?: string;
  text: string;
  files: AskFile[];
  tools: AskTool[];
  end?: TurnEndPayload;
}

export function emptyYield(): TurnYield {
  return { text: '', files: [], tools: [] };
}

export function toAskFile(file: DeliveredFile): AskFile {
  return { ...file, url: fileUrl(file.path) };
}

/** Adds what an event tells about the turn. */
export function gather(turn: TurnYield, event: EventFrame): void {
  switch (event.e) {
    case TURN_EVENTS.user:
      turn.question ??= event.message.content;
      break;
    case TURN_EVENTS.assistant:
      turn.text = event.message.content || turn.text;
      break;
    case TURN_EVENTS.toolResult: {
      const file = event.file ? toAskFile(event.file) : null;
      turn.tools.push({ name: event.name, ok: event.ok, file, callId: event.callId });
      if (file && !turn.files.some(({ path }) => path === file.path)) turn.files.push(file);
      break;
    }
    case TURN_EVENTS.turnEnd:
      turn.end = event;
      break;
    default:
      break;
  }
}

export function endedWith({ end }: TurnYield, other: TurnEndPayload): boolean {
  return end?.text === other.text && end.error === other.error && end.aborted === other.aborted;
}
