import type { ToolContext } from '../../../agent/tools/context.ts';
import type { FetchContext } from '../../../platform/net/fetch-target.ts';

const VERDICT_LIFETIME_MS = 60_000;
const MAX_VERDICTS = 500;

export type NavigationGuard = ReturnType<typeof createNavigationGuard>;

/** Keeps pages off local and private addresses, save those that the user allows. */
export function createNavigationGuard() {
  const approvedHosts = new Set<string>();
  const verdicts = new Map<string, { ok: boolean; at: number }>();
  let guardCtx: FetchContext = {};

  return {
    /** Pages go on making requests between calls. Those are judged under the latest call's configuration. */
    judgeUnder: (ctx: FetchContext) => void (guardCtx = ctx),

    /** Asks the user before each navigation to a private address. Agreeing also lets pages reach that host. */
    async guardNav(url: string, ctx: ToolContext): Promise<void> {
      const refusal = await refusalOf(url, ctx);
      if (!refusal) return;
      if (!(await ctx.confirm(ctx.t('browserTool.privateConfirm', { url })))) throw new Error(refusal);
      approvedHosts.add(new URL(url).hostname);
    },

    /** Never asks, since one page can make dozens of requests. */
    async allowPageRequest(address: string): Promise<boolean> {
      const host = webAddress(address)?.hostname;
      if (!host || approvedHosts.has(host)) return true;
      const known = verdicts.get(host);
      if (known && Date.now() - known.at < VERDICT_LIFETIME_MS) return known.ok;
      const ok = !(await refusalOf(address, guardCtx));
      if (verdicts.size > MAX_VERDICTS) verdicts.clear();
      verdicts.set(host, { ok, at: Date.now() });
      return ok;
    },
  };
}

/** The parsed address, when it is one of http or https. */
export function webAddress(text: string): URL | undefined {
  const url = URL.parse(text);
  return url?.protocol === 'http:' || url?.protocol === 'https:' ? url : undefined;
}

/** Only a private address is refused. One that does not resolve is left to the browser's own error page. */
async function refusalOf(url: string, ctx: FetchContext): Promise<string | undefined> {
  const { resolveFetchTarget } = await import('../../../platform/net/fetch-target.ts');
  const target = await resolveFetchTarget(url, ctx);
  return !target.ok && target.blocked ? target.reason : undefined;
}
