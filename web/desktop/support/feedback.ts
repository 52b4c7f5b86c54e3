/*
 * Lets the user of the desktop app write a report with screenshots and send it through the host.
 * The draft, its error and the busy flag live in the store, and the functions here change them in
 * place. Sending takes two requests: the host first prepares a preview, and only if it names a
 * destination is that preview submitted by its id. Otherwise the preview stays in the store, from
 * where it can be copied. While work is running, the draft's images cannot be changed and the
 * panel cannot be closed.
 */
import { errorMessage } from '../../../src/common/errors.ts';
import { asText } from '../../../src/common/json.ts';
import { type MessageKey, t } from '../../core/i18n/translate.ts';
import { store } from '../../core/store.ts';
import { notify } from '../../services/notices/notify.ts';
import { copyText } from '../../widgets/clipboard.ts';
import { desktopSupportRequest } from './request.ts';
import { encodeScreenshot } from './screenshot.ts';

/**
 * Counted after trimming, so spaces alone do not make a report.
 */
export const FEEDBACK_MIN_DESC = 5;
export const FEEDBACK_MAX_DESC = 10_000;
export const FEEDBACK_MAX_IMAGES = 6;

export function desktopFeedbackOpen(): void {
  if (store.setup?.desktop) Object.assign(store.feedback, { open: true, error: '' });
}

/** What has been written stays for the next time. */
export function desktopFeedbackClose(): void {
  if (!store.feedback.busy) store.feedback.open = false;
}

export function canSendFeedback(): boolean {
  return !store.feedback.busy && store.feedback.description.trim().length >= FEEDBACK_MIN_DESC;
}

/** Adds all of the files, or none. */
export async function desktopFeedbackAddImages(files: readonly File[]): Promise<void> {
  const { feedback } = store;
  if (files.length === 0 || feedback.busy) return;
  await whileBusy('fbImageError', async () => {
    // With 4 images present, 3 more are refused together. The words of this error are not shown,
    // as the wrapper puts its own message in their place.
    if (files.length + feedback.images.length > FEEDBACK_MAX_IMAGES) throw new Error('Too many screenshots');
    const images = [];
    // Collected apart from the draft, so a file that fails leaves the draft's images as they were.
    for (const file of files) images.push(await encodeScreenshot(file));
    feedback.images.push(...images);
    // A preview made earlier no longer matches the draft.
    feedback.preview = null;
  });
}

export function desktopFeedbackRemoveImage(index: number): void {
  if (store.feedback.busy) return;
  store.feedback.images.splice(index, 1);
  store.feedback.preview = null;
}

export async function desktopFeedbackSend(): Promise<void> {
  const { feedback } = store;
  if (!canSendFeedback()) return;
  feedback.preview = null;
  await whileBusy('fbFailed', async () => {
    const { description, diagnostics: includeDiagnostics, images } = feedback;
    const { id, payload, destination } = await desktopSupportRequest('preview', {
      description,
      includeDiagnostics,
      images,
    });
    if (!destination) {
      // Kept for copying. Nothing is thrown, so the wrapper leaves the more exact message set next
      // standing.
      feedback.preview = { id: asText(id), payload, destination: '' };
      feedback.error = t('fbUnavailable');
      return;
    }
    const { ticketId } = await desktopSupportRequest('submit', { id, confirmed: true });
    // The draft is emptied only once the submission has succeeded; after a failure it is still
    // there to be sent again.
    Object.assign(feedback, { open: false, description: '', images: [], diagnostics: false });
    notify(t('fbSent'), ticketId ? t('fbTicket', { id: ticketId }) : '', { type: 'success' });
  });
}

/** For a host that has nowhere to send the report. */
export async function desktopFeedbackCopy(): Promise<void> {
  const { feedback } = store;
  if (!feedback.preview) return;
  try {
    await copyText(JSON.stringify(feedback.preview.payload, null, 2));
    notify(t('fbCopied'), '', { type: 'info' });
  } catch (error) {
    feedback.error = errorMessage(error);
  }
}

/**
 * Never rejects: whatever goes wrong becomes the one translated message, and the busy flag is
 * lowered in either case.
 */
async function whileBusy(failure: MessageKey, work: () => Promise<void>): Promise<void> {
  Object.assign(store.feedback, { busy: true, error: '' });
  await work().catch(() => (store.feedback.error = t(failure)));
  store.feedback.busy = false;
}
