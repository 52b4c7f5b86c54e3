/*
 * Gathers shell functions, constants and a few thin wrappers into one flat object that is bound to
 * no particular window. The groups exist to be spread into `SHARED_MEMBERS`, so their keys end up
 * side by side, and of two equal keys the one spread later would win without a warning. Most
 * entries are the imported values themselves, so a call goes straight to the shell. The wrappers
 * step in only where a frame needs another route or a draft needs its storage.
 */
import { collectComposeRefs, composeDisplayText } from '../../../src/common/compose-refs.ts';
import { isChatListEntry } from '../../../src/common/model-catalog.ts';
import type { OpFrame } from '../../../src/common/protocol/frames.ts';
import { WS_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import { inlineRefParts, plainRefText } from '../../../src/common/ref-markers.ts';
import { readComposerDraft, voiceDraftText, voiceRecognizedText, writeComposerDraft } from '../../chat/drafts.ts';
import { resolveAppChip } from '../../chat/entry/app-drag.ts';
import { OSTREL_APP_MIME, parseAppDragData, setEntryDrag } from '../../chat/entry/drag-payloads.ts';
import { chatGuideForImage } from '../../chat/entry/guides.ts';
import { isComposeImage, makeComposeFile } from '../../chat/wire/compose-file.ts';
import { dirDraftForMounted, prependDirDraft } from '../../chat/wire/dir-draft.ts';
import { parseDraftToCompose, parseUserMessage } from '../../chat/wire/parse.ts';
import { composeWireText } from '../../chat/wire/write.ts';
import { bus } from '../../core/bus.ts';
import { openCtxMenu } from '../../core/context-menu/context-menu.ts';
import { translate } from '../../core/i18n/translate.ts';
import { collectQuotePicks } from '../../core/quotes/quote-target.ts';
import { wsRequest, wsSend } from '../../core/socket/client.ts';
import { leaveSession } from '../../core/socket/follow-session.ts';
import { store } from '../../core/store.ts';
import { appDisplayTitle } from '../../core/titles.ts';
import { closeWindowBy } from '../../core/windows/close.ts';
import { findWindowBy } from '../../core/windows/lookup.ts';
import { openWindow } from '../../core/windows/open.ts';
import { OSTREL_LOGO } from '../../desktop/logo.ts';
import { osAlert, osChoose, osConfirm, osPrompt } from '../../services/dialogs/dialogs.ts';
import { notify } from '../../services/notices/notify.ts';
import { osVoice } from '../../services/voice/api.ts';
import { fitTabs } from '../../widgets/fit-tabs.ts';
import { iconSvg } from '../../widgets/icons/icon-svg.ts';
import { icon } from '../../widgets/icons/icons.ts';
import { brandIcon } from '../../widgets/models/brands.ts';
import * as efforts from '../../widgets/models/efforts.ts';
import { canTextProbe, clampModelTipTop, modelTipBox, modelTipFields } from '../../widgets/models/model-card.ts';
import { parseModelId } from '../../widgets/models/model-id.ts';
import { collapseActiveIndex, pickerGroups, previewVendorRows } from '../../widgets/models/picker-groups.ts';

/**
 * `ws` stays a nested object after the spread, while the other keys here become direct members.
 */
const page = {
  t: translate,
  /** The shell's reactive store, for reading. */
  state: store,
  bus,
  ws: {
    // A detach frame takes its own route: only its `sid` reaches `leaveSession`, and the frame
    // itself is not passed on. Every other frame goes to `wsSend` unchanged.
    send: (frame: OpFrame) => (frame.op === WS_OPS.sessionDetach ? leaveSession(frame.sid) : wsSend(frame)),
    request: wsRequest,
  },
  WS_EVENTS,
  WS_OPS,
  icon,
  iconSvg,
  ostrelLogo: OSTREL_LOGO,
  appDisplayTitle,
};

/**
 * The keys are the names that callers see and may differ from the imports: `closeWindow` here is
 * `closeWindowBy`, not the function that takes a window's record.
 */
const windows = {
  open: openWindow,
  findWindow: findWindowBy,
  closeWindow: closeWindowBy,
  contextMenu: openCtxMenu,
  fitTabs,
};

/**
 * As members of an object, `alert`, `confirm` and `prompt` leave the browser's globals of the same
 * names in place.
 */
const dialogs = { notify, alert: osAlert, confirm: osConfirm, choose: osChoose, prompt: osPrompt };

const composing = {
  composeDisplayText,
  inlineRefParts,
  collectComposeRefs,
  plainRefText,
  collectQuotePicks,
  composeWireText,
  dirDraftForMounted,
  prependDirDraft,
  parseUserMessage,
  parseDraftToCompose,
  makeComposeFile,
  isComposeImage,
  setEntryDrag,
  resolveAppChip,
  parseAppDragData,
  chatGuideForImage,
  OSTREL_APP_MIME,
  /** Unsent text that survives a reload. */
  composerDraft: {
    // `localStorage` is looked up at each call, so merely importing this module does not touch it.
    read: (id: string) => readComposerDraft(localStorage, id),
    write: (id: string, text: string) => writeComposerDraft(localStorage, id, text),
    // Works in two steps: the recognized text is taken out of `voice`, then joined with `before`.
    // It gets neither an id nor the storage, so keeping the result takes a separate `write`.
    keepingVoice: (before: string, voice: Parameters<typeof voiceRecognizedText>[0]) =>
      voiceDraftText(before, voiceRecognizedText(voice)),
  },
};

/**
 * The spread of `efforts` takes in every export of that module, so an export added there becomes a
 * member here too, and it would replace an equal key listed above it.
 */
const modelDisplay = {
  pickerGroups,
  previewVendorRows,
  parseModelId,
  brandIcon,
  collapseActiveIndex,
  isChatListEntry,
  canTextProbe,
  modelTipBox,
  clampModelTipTop,
  modelTipFields,
  ...efforts,
};

/** The members of `os` that are the same in every window. */
export const SHARED_MEMBERS = { ...page, ...windows, ...dialogs, ...composing, ...modelDisplay, voice: osVoice };
