import { reactive, ref, shallowRef, watch } from 'vue';
import type { AppListEntry } from '../../../src/common/app-list.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { genId } from '../../../src/common/ids.ts';
import { asRecord, asText, type JsonObject } from '../../../src/common/json.ts';
import {
  type MarketProgress,
  type MarketStatus,
  type Screenshot,
  SCREENSHOT_MAX_BYTES,
  SCREENSHOT_MAX_COUNT,
} from '../../../src/common/market.ts';
import { emojiSvg, isSvg } from '../../../src/common/svg.ts';
import { appEmoji, appLogoUrl } from '../../../web/app-kit/app-logo.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { toBase64 } from '../../../web/widgets/base64.ts';
import { isUpgrade, type Mine } from '../market/mine.ts';
import type { Publisher } from '../market/publisher.ts';
import { answered } from '../market/reply.ts';
import type { Text } from '../texts/texts.ts';
import type { Drafts } from './drafts.ts';
import { defaultsOf, draftFrom, type Form, formErrors, overrideOf, withDraft } from './form.ts';

const DONE_MS = 1400;
const SUBMIT_IDLE_MS = 120_000;

/** One form for submitting an app, from its opening to its end. */
export interface Submission {
  app: AppListEntry;
  upgrade: boolean;
  marketLatest: string;
  defaults: Form;
  form: Form;
  logoFile: File | null;
  logoPreview: string;
  logoIsEmoji: boolean;
  screenshots: Screenshot[];
  phase: '' | 'existsChk' | 'checking' | 'submitting';
  checked: boolean;
  done: boolean;
  /** The market's answer to the latest check. */
  preflight: JsonObject | null;
  /** The short check was the latest, and its verdict is shown beside its button. */
  existsShown: boolean;
  existsError: string;
  checkError: string;
  problems: string[];
  operationId: string;
  progress: MarketProgress | null;
  canceling: boolean;
}

export type Submitting = ReturnType<typeof createSubmitting>;

const svgUri = (svg: string): string => `data:image/svg+xml,${encodeURIComponent(svg)}`;

/** The id is taken, or the version is no newer than the market's. */
export function hasConflict({ preflight, upgrade }: Submission): boolean {
  return preflight !== null && (preflight.conflict === true || (upgrade && preflight.versionOk === false));
}

export function createSubmitting(shell: Shell, t: Text, publisher: Publisher, mine: Mine, drafts: Drafts) {
  const { os, request, notifyFailure, notifySuccess } = shell;
  const dlg = shallowRef<Submission | null>(null);
  const fail = (text: string) => os.notify(t('error'), text, { type: 'error' });

  watch(
    () => dlg.value && { ...dlg.value.form },
    () => {
      const open = dlg.value;
      if (open && !open.done) void drafts.keepDraft(open.app.name, draftFrom(open.form, open.defaults));
    },
  );

  function openSubmit(app: AppListEntry, status: MarketStatus | null): void {
    if (!publisher.keySelected.value) {
      fail(t(publisher.cfg.hasKey ? 'pickProvider' : 'needKey'));
      return;
    }
    const defaults = defaultsOf(app);
    const logo = appLogoUrl(app);
    dlg.value = reactive<Submission>({
      app,
      upgrade: isUpgrade(status),
      marketLatest: status?.latestVersion ?? '',
      defaults,
      form: withDraft(defaults, drafts.draftOf(app.name)),
      logoFile: null,
      logoPreview: logo || svgUri(emojiSvg(appEmoji(app))),
      logoIsEmoji: !logo,
      screenshots: [],
      phase: '',
      checked: false,
      done: false,
      preflight: null,
      existsShown: false,
      existsError: '',
      checkError: '',
      problems: [],
      operationId: '',
      progress: null,
      canceling: false,
    }) as Submission;
  }

  /** The logo becomes part of the app itself, and so also its icon on the desktop. */
  async function persistLogoIfAny(open: Submission): Promise<void> {
    if (!open.logoFile) return;
    await os.upload(open.logoFile, `~/.ostrel/apps/${open.app.name}/logo.svg`, { silent: true });
    open.logoFile = null;
  }

  async function preflight(open: Submission) {
    const payload = { id: open.app.name, override: overrideOf(open.form), ...publisher.publishExtra() };
    return answered(await request('market_preflight', payload, { timeoutMs: 30_000 }));
  }

  /** Runs one request of the form at a time. Whoever closes the form sees nothing of its answer. */
  async function during(open: Submission, phase: Submission['phase'], work: () => Promise<void>): Promise<void> {
    if (open.phase) return;
    open.phase = phase;
    await work();
    open.phase = '';
  }

  function isComplete(open: Submission): boolean {
    open.problems = formErrors(open.form).map((key) => t(key));
    open.checkError = '';
    if (open.problems.length > 0) open.checked = false;
    return open.problems.length === 0;
  }

  async function submit(open: Submission): Promise<void> {
    const { app, form, screenshots } = open;
    open.operationId = genId('mivo');
    open.progress = null;
    try {
      await persistLogoIfAny(open);
      const payload = {
        operationId: open.operationId,
        id: app.name,
        override: overrideOf(form),
        screenshots: screenshots.map((shot) => ({ ...shot })),
        ...publisher.publishExtra(),
      };
      const onProgress = (progress: MarketProgress) => (open.progress = progress);
      const reply = await request('market_submit', payload, { timeoutMs: SUBMIT_IDLE_MS, onProgress });
      if (reply.ok) {
        finish(open);
        return;
      }
      open.problems = reply.problems.map(({ text }) => text);
      open.checked = false;
      if (reply.error) fail(reply.error);
    } catch (error) {
      notifyFailure(error);
    } finally {
      open.operationId = '';
    }
  }

  function finish(open: Submission): void {
    const { name } = open.app;
    open.done = true;
    open.problems = [];
    void drafts.keepDraft(name, {});
    notifySuccess(t('submitted'), 3200);
    mine.markMinePending(name, open.form.version.trim());
    onSubmitted.value?.();
    void mine.loadMine({ forceStatus: true });
    setTimeout(() => {
      if (dlg.value === open) dlg.value = null;
    }, DONE_MS);
  }

  /** Called when an app has been submitted. */
  const onSubmitted = ref<() => void>();

  return {
    dlg,
    onSubmitted,
    openSubmit,
    close(): void {
      dlg.value = null;
    },

    checkExists: (open: Submission) =>
      during(open, 'existsChk', async () => {
        open.existsShown = false;
        open.existsError = '';
        try {
          open.preflight = asRecord((await preflight(open)).preflight);
          open.existsShown = true;
        } catch (error) {
          open.existsError = errorMessage(error);
        }
      }),

    runCheck: (open: Submission) =>
      during(open, 'checking', async () => {
        if (!isComplete(open)) return;
        open.preflight = null;
        open.existsShown = false;
        try {
          await persistLogoIfAny(open);
          const reply = await preflight(open);
          open.problems = reply.check.problems.map(({ text }) => text);
          open.preflight = asRecord(reply.preflight);
          open.checked = reply.check.ok && !hasConflict(open);
        } catch (error) {
          open.checkError = errorMessage(error);
        }
      }),

    applySuggestId(open: Submission): void {
      const id = asText(asRecord(open.preflight?.suggestions).id);
      if (!id) return;
      open.form.id = id;
      Object.assign(open, { checked: false, preflight: null, existsShown: false, existsError: '', checkError: '' });
    },

    doSubmit: (open: Submission) =>
      during(open, 'submitting', async () => {
        if (!open.done && isComplete(open)) await submit(open);
      }),

    /** Closes the form, or stops the upload that it waits for. */
    async cancelSubmit(open: Submission): Promise<void> {
      if (open.phase !== 'submitting') {
        dlg.value = null;
        return;
      }
      if (open.canceling || !open.operationId) return;
      open.canceling = true;
      await request('market_submit_cancel', { operationId: open.operationId }).catch(() => null);
      open.canceling = false;
    },

    async pickLogo(open: Submission, file: File | undefined): Promise<void> {
      if (!file) return;
      const svg = await file.text();
      if (!isSvg(svg)) {
        fail(t('logoNotSvg'));
        return;
      }
      open.logoFile = file;
      open.logoIsEmoji = false;
      open.logoPreview = svgUri(svg);
    },

    async pickShots(open: Submission, files: readonly File[]): Promise<void> {
      for (const file of files) {
        const { name, type, size } = file;
        if (open.screenshots.length >= SCREENSHOT_MAX_COUNT) {
          fail(t('shotTooMany'));
          return;
        }
        if (!type.startsWith('image/')) fail(t('shotBadType', { name }));
        else if (size > SCREENSHOT_MAX_BYTES) fail(t('shotTooLarge', { name }));
        else open.screenshots.push({ name, mime: type, dataBase64: toBase64(await file.bytes()) });
      }
    },
  };
}
