/*
 * Gets an account bound by having the user scan a QR code, then polling the gateway until it
 * reports an outcome. A run fetches a code, tells the user its link, and follows the reported
 * status through number checks, expired codes and redirects until it has credentials, gives up or
 * is aborted. The current link and advice live in the closure, so the settings can read them while
 * the run is still waiting. The set of notices already given outlives a run, so repeated runs stay
 * quiet until beginAnew clears it.
 */
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../../../common/errors.ts';
import { asText, type JsonObject } from '../../../../common/json.ts';
import { nowIso } from '../../../../common/time.ts';
import type { MessageKey } from '../../../../platform/foundation/i18n/i18n.ts';
import { ensureDir } from '../../../../platform/foundation/paths.ts';
import type { PluginContext } from '../../contract.ts';
import { pause } from '../shared/connection-loop.ts';
import type { Replies } from '../shared/replies.ts';
import { isTimeout } from '../shared/requests.ts';
import { briefly, type Credentials, type Gateway } from './gateway.ts';

/**
 * Eight minutes for a whole run. Refreshed codes share this deadline and don't start a new one.
 */
const QR_TTL_MS = 480_000;
/**
 * Three replacements are allowed, so the fourth code that expires or is blocked ends the run.
 */
const MAX_QR_REFRESH = 3;
const BOT_TYPE = '3';

interface Deps {
  gateway: Gateway;
  replies: Replies;
  signal: AbortSignal;
}

/** "failed" is worth another try; "taken" means that this account is bound here already, under lost credentials. */
type Outcome = Credentials | 'failed' | 'taken';

/** Binds the channel to whoever scans a code with the phone. */
export function createLogin(ctx: PluginContext, { gateway, replies, signal }: Deps) {
  // The user answers a request for a number by writing it into this file, which is read again at
  // each need_verifycode status.
  const verifyFile = join(ctx.paths.dataDir, 'verify_code.txt');
  /** What the user was told since the channel lost its account, or started. The settings show the rest. */
  const told = new Set<MessageKey>();
  let link = '';
  /** What the user has to do beyond scanning the code. */
  let advice = '';

  const notify = (body: string, type = 'info') => ctx.notify(ctx.t('plugins.wechatTitle'), body, type);

  // Unlike tellOnce, this notifies at each call, and it keeps the text so that the settings can go
  // on showing it.
  function advise(body: string, type?: string): void {
    advice = body;
    notify(body, type);
  }

  // The key alone decides. A second code with another link raises no new notice under the same
  // key, but link() still gives the new one.
  function tellOnce(key: MessageKey, body: string, type?: string): void {
    if (told.has(key)) return;
    told.add(key);
    notify(body, type);
  }
  // Returns the outcome itself, so callers can tell the user and leave in one statement.
  function fail(message: string): 'failed' {
    tellOnce('plugins.wechatLoginFailed', ctx.t('plugins.wechatLoginFailed', { message }), 'error');
    return 'failed';
  }

  // With force, a file that doesn't exist is no error, so this may be called at any time.
  const forgetCode = () => rmSync(verifyFile, { force: true });

  function readVerifyCode(): string {
    try {
      // Surrounding white space is dropped, then one to ten digits must remain: "1234\n" gives
      // "1234", while "12 34" counts as nothing written.
      const text = readFileSync(verifyFile, 'utf8').trim();
      return /^\d{1,10}$/.test(text) ? text : '';
    } catch {
      // Usually the file just isn't there yet, which means the same as an empty one.
      return '';
    }
  }

  async function fetchQr(): Promise<string> {
    // Tokens that are still good. Whoever has one doesn't ask for a code.
    const body = { local_token_list: [] };
    const options = { base: gateway.loginBase(), auth: false, signal };
    const answer = await gateway.post(`get_bot_qrcode?bot_type=${BOT_TYPE}`, body, options);
    // Checked before link and advice change, so an answer without a code leaves both as they were.
    if (!asText(answer.qrcode)) throw new Error(`get_bot_qrcode: ${briefly(answer)}`);
    link = asText(answer.qrcode_img_content);
    advice = '';
    return asText(answer.qrcode);
  }

  function bind(answer: JsonObject, base: string): Credentials | 'failed' {
    const [token, accountId] = [asText(answer.bot_token), asText(answer.ilink_bot_id)];
    // Without both of these there is nothing to connect with, so a confirmation that lacks one
    // counts as a failed login.
    if (!token || !accountId) return fail('no bot_token in response');
    forgetCode();
    const userId = asText(answer.ilink_user_id);
    // The address in the answer wins. Otherwise the account stays with the host that confirmed it,
    // which may be one reached by a redirect.
    return { token, baseUrl: asText(answer.baseurl) || base, accountId, userId, boundAt: nowIso() };
  }

  async function flow(): Promise<Outcome> {
    let qrcode: string;
    try {
      qrcode = await fetchQr();
    } catch (error) {
      if (signal.aborted) return 'failed';
      replies.report(error, '', { step: 'get_bot_qrcode' });
      return fail(errorMessage(error));
    }
    // Whoever opens the link is bound to this computer, so the log doesn't get it.
    replies.logStep('qrcode');
    tellOnce('plugins.wechatScan', ctx.t('plugins.wechatScan', { url: link }));

    const deadline = Date.now() + QR_TTL_MS;
    let base = gateway.loginBase();
    let refreshes = 0;
    let code = '';
    let isAsked = false;
    let lastStatus = '';

    while (!signal.aborted && Date.now() < deadline) {
      // An empty code makes this an empty string, so the parameter is left out until there is a
      // number to send.
      const verify = code && `&verify_code=${encodeURIComponent(code)}`;
      let answer: JsonObject;
      try {
        answer = await gateway.get(`get_qrcode_status?qrcode=${encodeURIComponent(qrcode)}${verify}`, base, signal);
      } catch (error) {
        if (signal.aborted) return 'failed';
        // A timeout only means that there was no news, so the next request goes out without a
        // pause or a report.
        if (isTimeout(error)) continue;
        replies.report(error, '', { step: 'get_qrcode_status' });
        await pause(3000, signal);
        continue;
      }
      const status = asText(answer.status);
      // Polling repeats the same status many times, so the log gets the changes alone.
      if (status !== lastStatus) replies.logStep('status', { status });
      lastStatus = status;
      let pauseMs = 1000;

      switch (status) {
        case 'wait':
        case 'scaned':
          // The gateway has moved past the number that was sent, so the file goes and can't be
          // read as the answer to a later request.
          if (code) forgetCode();
          code = '';
          advice = '';
          break;
        case 'need_verifycode': {
          const written = readVerifyCode();
          // A number not yet tried is sent at once. If the gateway asks again while the file still
          // holds that number, it was wrong: "1234" is sent on the first need_verifycode and
          // rejected on the second.
          if (written && written !== code) {
            code = written;
            continue;
          }
          // The user is about to be told to write a file here, so the folder has to exist.
          ensureDir(ctx.paths.dataDir);
          if (code) {
            forgetCode();
            advise(ctx.t('plugins.wechatVerifyWrong', { file: verifyFile }), 'warning');
          } else if (!isAsked) advise(ctx.t('plugins.wechatVerify', { file: verifyFile }));
          // Cleared so that the same number, written once more, is tried again and not taken for
          // the rejected one.
          code = '';
          isAsked = true;
          pauseMs = 2000;
          break;
        }
        case 'verify_code_blocked':
        case 'expired':
          // A blocked number must not follow the user to the next code.
          if (status === 'verify_code_blocked') forgetCode();
          if (status === 'verify_code_blocked') code = '';
          if (++refreshes > MAX_QR_REFRESH) return fail(status);
          try {
            qrcode = await fetchQr();
          } catch (error) {
            // Here a failure to get a new code ends the run, while a failed status request is
            // merely tried again.
            return signal.aborted ? 'failed' : fail(errorMessage(error));
          }
          tellOnce('plugins.wechatScanRefresh', ctx.t('plugins.wechatScanRefresh', { url: link }));
          break;
        case 'scaned_but_redirect':
          // Later status requests go to this host, and bind falls back on it for the account's
          // address.
          if (asText(answer.redirect_host)) base = `https://${asText(answer.redirect_host)}`;
          break;
        case 'binded_redirect':
          advise(ctx.t('plugins.wechatAlreadyBound'), 'warning');
          // Scanning again wouldn't help, so this has an outcome of its own and the advice stays
          // for the settings to show.
          return 'taken';
        case 'confirmed':
          return bind(answer, base);
        // A status not known here changes nothing, and polling goes on until the deadline.
        default:
          break;
      }
      await pause(pauseMs, signal);
    }
    replies.logStep('timeout');
    return 'failed';
  }

  return {
    /** What the phone has to open just now. */
    link: () => link,

    advice: () => advice,

    /** The notices may come again. */
    beginAnew: () => told.clear(),

    /** Says so once when nobody can be asked. */
    tellUnknown(): void {
      // The advice is set each time, the notice goes out once.
      advice = ctx.t('plugins.wechatNoGateway');
      tellOnce('plugins.wechatNoGateway', advice, 'warning');
    },

    async run(): Promise<Outcome> {
      try {
        return await flow();
      } finally {
        // However the run ended, its code is no longer being polled, so the settings must not
        // offer it.
        link = '';
      }
    },
  };
}
