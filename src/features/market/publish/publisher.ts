/*
 * Runs the user's app through the local check and the market's preflight, and publishes it if the
 * check passes. Both public methods start from the same examination, which reads the app, derives
 * its listing and checks the two together. Submitting then saves the manifest, prepares the
 * screenshots and asks how the market takes packages. A market that takes archives gets a signed
 * manifest and an upload in parts, any other a single request.
 */
import { join } from 'node:path';
import type { AppCheckResult } from '../../../common/app-check.ts';
import { errorMessage } from '../../../common/errors.ts';
import type { JsonObject } from '../../../common/json.ts';
import type { ListingOverride, MarketMeta, MarketProgress, PublishMode, Screenshot } from '../../../common/market.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import type { AppFiles } from '../../app-package/app-files.ts';
import { scanAppPackage } from '../../app-package/layout.ts';
import { localCheckApp } from '../../app-package/local-check.ts';
import { iconEmoji } from '../../app-package/manifest-values.ts';
import { ProblemsError } from '../../app-package/problem-text.ts';
import { emojiSvg, sanitizeSvg } from '../../../common/svg.ts';
import { throwIfAborted } from '../abort.ts';
import type { ArchiveEntry } from '../archive/chunks.ts';
import { buildArchiveManifest, signManifest } from '../archive/manifest.ts';
import { extractErrText, unwrapApiData } from '../service/answers.ts';
import type { MarketService } from '../service/api.ts';
import type { Catalogue } from '../service/catalogue.ts';
import { legacySubmission } from './legacy-upload.ts';
import { deriveMeta, readLocalApp, writeSkillFromMeta } from './listing.ts';
import { createPreflights } from './preflight.ts';
import { prepareScreenshots } from './screenshots.ts';
import type { UploadJob } from './upload-session.ts';
import { submitArchive } from './upload.ts';

export interface SubmitOptions extends Pick<
  UploadJob,
  'publishProvider' | 'signal' | 'pollIntervalMs' | 'pollTimeoutMs'
> {
  /**
   * These values win over the manifest's, and the local check sees the result.
   */
  override?: ListingOverride;
  screenshots?: readonly Screenshot[];
  /** Whether the listing's fields are written back into the app's manifest. They are by default. */
  persistSkill?: boolean;
  onProgress?: (progress: MarketProgress) => void;
}

export interface PreflightResult {
  meta: MarketMeta;
  check: AppCheckResult;
  /** The market's answer. */
  preflight: JsonObject;
  mode: PublishMode;
}

/**
 * SKILL.md and the logo travel as data in memory, the rest as paths into the app's folder. An app
 * without a logo gets one drawn from its icon's emoji, and either kind passes through the
 * sanitizer.
 */
function packageEntries({ dir, frontmatter, logo, hasService }: AppFiles, skill: string): ArchiveEntry[] {
  const onDisk = (path: string) => ({ path, file: join(dir, path) });
  return [
    { path: 'SKILL.md', data: skill },
    onDisk('app.js'),
    { path: 'logo.svg', data: sanitizeSvg(logo || emojiSvg(iconEmoji(frontmatter.icon))) },
    ...(hasService ? [onDisk('service.js')] : []),
    ...scanAppPackage(dir).files.map(({ rel }) => onDisk(rel)),
  ];
}

export function createPublisher(service: MarketService, catalogue: Catalogue, paths: Paths) {
  const { api, requireKey, t } = service;
  const preflights = createPreflights(service, catalogue);

  // The check gets the derived listing, not the bare front matter, so an override can settle a
  // problem or cause one.
  function examine(idOrDir: string, override?: ListingOverride) {
    const local = readLocalApp(paths.apps, idOrDir, t);
    const meta = deriveMeta(local.frontmatter, local.dirName, override);
    return { local, meta, check: localCheckApp({ ...local, appsDir: paths.apps, meta, forPublish: true }) };
  }

  async function asUpload<T>(signal: AbortSignal | undefined, work: () => T | Promise<T>): Promise<T> {
    try {
      // Without the await, a rejected promise would leave this function before the catch could
      // wrap it.
      return await work();
    } catch (cause) {
      // An abort has to get out as itself. Wrapped below, a cancel would look like a failed
      // upload.
      throwIfAborted(signal);
      throw new Error(t('web.marketUploadFailed', { error: errorMessage(cause) }), { cause });
    }
  }

  /** Both opinions on an app, the check's and the market's. Nothing is changed. */
  async function preflight(
    idOrDir: string,
    override?: ListingOverride,
    publishProvider?: string,
  ): Promise<PreflightResult> {
    // The key is asked for before the app is read or the market is called. Its value is not needed
    // here.
    requireKey(publishProvider);
    const { meta, check } = examine(idOrDir, override);
    const remote = await preflights.remotePreflight(meta, publishProvider);
    return { meta, check, preflight: remote.preflight, mode: remote.mode };
  }

  /** Publishes one of the user's apps, and gives the market's last word on it. */
  async function submit(idOrDir: string, options: SubmitOptions = {}): Promise<JsonObject & { meta: MarketMeta }> {
    const { publishProvider, signal, persistSkill = true, onProgress } = options;
    const key = requireKey(publishProvider);
    const { local, meta, check } = examine(idOrDir, options.override);
    // This comes before the manifest is written, so an app that fails the check keeps its old
    // text.
    if (!check.ok) throw new ProblemsError(t('web.marketCheckFailed'), check.problems);

    // The package gets exactly the text that was saved, as the copy in "local" is out of date
    // after the write. A failure further on does not undo the write.
    const skill = persistSkill ? writeSkillFromMeta(local, meta) : local.skill;
    // Screenshots are decoded before the first request, so a bad one ends the submission without
    // any traffic.
    const screenshots = await asUpload(signal, () => prepareScreenshots(options.screenshots ?? []));
    const feature = await preflights.uploadFeature(meta, publishProvider, signal);
    const entries = packageEntries(local, skill);
    // Null means that the market offers no archive upload that fits, so the whole package goes in
    // one request.
    if (!feature) {
      const body = legacySubmission(meta, entries, screenshots, key);
      const answer = await api('/apps', { method: 'POST', body, authMode: 'required', publishProvider, signal });
      // A server that is no market may answer every request with its own page, and status 200.
      if (answer.error) throw new Error(t('web.marketUploadFailed', { error: extractErrText(answer) }));
      return { ...unwrapApiData(answer), meta };
    }

    const { id, version } = meta;
    // The steps below know nothing of the listing, so the id and version are added to their
    // progress here.
    const report: UploadJob['report'] = (progress) => onProgress?.({ ...progress, id, version });
    return asUpload(signal, async () => {
      const manifest = await buildArchiveManifest(id, version, entries, {
        signal,
        onProgress: (progress) => report({ ...progress, status: 'preparing' }),
      });
      const signature = signManifest(manifest, key);
      const store = join(paths.uploads, 'market');
      // The options bring the provider, the signal and the polling times. The values worked out
      // here come later in the literal, so they win over an option of the same name.
      const job = { ...options, store, entries, manifest, signature, meta, screenshots, feature, report };
      return { ...(await submitArchive(service, job)), meta };
    });
  }

  return { preflight, submit };
}
