/** The names of log lines, as `<domain>.<action>`. Log readers depend on them: add, never rename. */
export const EVENTS = Object.freeze({
  agent: Object.freeze({
    turnStart: 'agent.turn.start',
    turnEnd: 'agent.turn.end',
    turnAborted: 'agent.turn.aborted',
    turnMaxIterations: 'agent.turn.max_iterations',
    turnEmptyRetry: 'agent.turn.empty_retry',
  }),
  llm: Object.freeze({
    request: 'llm.request',
    response: 'llm.response',
    retry: 'llm.retry',
    error: 'llm.error',
    imageDowngrade: 'llm.image_downgrade',
    requestDetail: 'llm.request_detail',
    responseDetail: 'llm.response_detail',
  }),
  fetch: Object.freeze({
    request: 'fetch.request',
    response: 'fetch.response',
    error: 'fetch.error',
    requestDetail: 'fetch.request_detail',
  }),
  csp: Object.freeze({
    report: 'csp.report',
  }),
  web_search: Object.freeze({
    request: 'web_search.request',
    response: 'web_search.response',
    error: 'web_search.error',
  }),
  cron: Object.freeze({
    taskStart: 'cron.task.start',
    taskEnd: 'cron.task.end',
    taskMutate: 'cron.task.mutate',
    taskWarn: 'cron.task.warn',
  }),
  hook: Object.freeze({
    runStart: 'hook.run.start',
    runEnd: 'hook.run.end',
    mutate: 'hook.mutate',
    warn: 'hook.warn',
  }),
  tool: Object.freeze({
    call: 'tool.call',
    result: 'tool.result',
    error: 'tool.error',
    denied: 'tool.denied',
    callDetail: 'tool.call_detail',
    resultDetail: 'tool.result_detail',
    jobStart: 'tool.job.start',
    jobExit: 'tool.job.exit',
    jobKill: 'tool.job.kill',
  }),
  memory: Object.freeze({
    store: 'memory.store',
    retrieve: 'memory.retrieve',
    compress: 'memory.compress',
    promote: 'memory.promote',
  }),
  knowledge: Object.freeze({
    kbCreate: 'knowledge.kb.create',
    kbRemove: 'knowledge.kb.remove',
    store: 'knowledge.store',
    remove: 'knowledge.remove',
    move: 'knowledge.move',
    tag: 'knowledge.tag',
    restore: 'knowledge.restore',
    purge: 'knowledge.purge',
    retrieve: 'knowledge.retrieve',
    embed: 'knowledge.embed',
    ingestStart: 'knowledge.ingest.start',
    ingestEnd: 'knowledge.ingest.end',
    syncStart: 'knowledge.sync.start',
    syncEnd: 'knowledge.sync.end',
    enrichEnd: 'knowledge.enrich.end',
    related: 'knowledge.related',
    batch: 'knowledge.batch',
    compact: 'knowledge.compact',
    reindex: 'knowledge.reindex',
    lock: 'knowledge.lock',
    providerLoad: 'knowledge.provider.load',
    providerError: 'knowledge.provider.error',
    bind: 'knowledge.bind',
    serviceStart: 'knowledge.service.start',
    serviceExit: 'knowledge.service.exit',
    serviceError: 'knowledge.service.error',
    indexQueue: 'knowledge.index.queue',
    indexDone: 'knowledge.index.done',
    indexError: 'knowledge.index.error',
    rpc: 'knowledge.rpc',
    dbOpen: 'knowledge.db.open',
    dbMigrate: 'knowledge.db.migrate',
    dbError: 'knowledge.db.error',
  }),
  session: Object.freeze({
    start: 'session.start',
    resume: 'session.resume',
    reset: 'session.reset',
    compact: 'session.compact',
    title: 'session.title',
    workspace: 'session.workspace',
    knowledge: 'session.knowledge',
    edit: 'session.edit',
    writeFailed: 'session.write_failed',
    open: 'session.open',
    end: 'session.end',
  }),
  skill: Object.freeze({
    load: 'skill.load',
    invoke: 'skill.invoke',
    save: 'skill.save',
  }),
  subagent: Object.freeze({
    fork: 'subagent.fork',
    end: 'subagent.end',
    error: 'subagent.error',
    kill: 'subagent.kill',
  }),
  live: Object.freeze({
    start: 'live.start',
    stop: 'live.stop',
    error: 'live.error',
  }),
  asr: Object.freeze({
    start: 'asr.start',
    upstream: 'asr.upstream',
    end: 'asr.end',
    error: 'asr.error',
  }),
  security: Object.freeze({
    approve: 'security.approve',
    deny: 'security.deny',
    alert: 'security.alert',
  }),
  prompt: Object.freeze({
    revision: 'prompt.revision',
  }),
  config: Object.freeze({
    load: 'config.load',
    change: 'config.change',
    backup: 'config.backup',
    restore: 'config.restore',
    setupBrowserStart: 'config.setup_browser_start',
    setupBrowserFailed: 'config.setup_browser_failed',
    logout: 'config.logout',
    setupProbeWarning: 'config.setup_probe_warning',
  }),
  plugin: Object.freeze({
    standby: 'plugin.standby',
    acquired: 'plugin.acquired',
    start: 'plugin.start',
    stop: 'plugin.stop',
    error: 'plugin.error',
    message: 'plugin.message',
    pair: 'plugin.pair',
    login: 'plugin.login',
  }),
  approval: Object.freeze({
    request: 'approval.request',
    result: 'approval.result',
  }),
  process: Object.freeze({
    restart: 'process.restart',
    restartQueued: 'process.restart_queued',
    restartDone: 'process.restart_done',
    spawn: 'process.spawn',
    exit: 'process.exit',
  }),
  desktop: Object.freeze({
    updateState: 'desktop.update_state',
    feedbackSubmitted: 'desktop.feedback_submitted',
    start: 'desktop.start',
    pathPatched: 'desktop.path_patched',
    listen: 'desktop.listen',
    listenFailed: 'desktop.listen_failed',
    windowOpen: 'desktop.window_open',
    secondInstance: 'desktop.second_instance',
    shutdown: 'desktop.shutdown',
    shutdownTimeout: 'desktop.shutdown_timeout',
    accountRestartFailed: 'desktop.account_restart_failed',
  }),
  error: Object.freeze({
    uncaught: 'error.uncaught',
    generic: 'error.generic',
  }),
});

/**
 * `LogEvent` is worked out from this type, so a new entry in `EVENTS` becomes a valid name without
 * a second edit. The inner index turns one domain into the union of its values, as `csp` gives
 * 'csp.report' and `prompt` gives 'prompt.revision'; the outer index joins those unions. This
 * works because `Object.freeze` keeps the literal type of each string. In a plain object literal
 * they would widen to `string`, and `LogEvent` would then accept any text. Names in
 * `ComponentEvent` have no entry in the table, so code that goes through `EVENTS` does not see
 * them.
 */
type Domains = typeof EVENTS;

/** Names that a single component writes and nobody looks up. */
type ComponentEvent =
  | 'llm.image_downgrade_save'
  | 'llm_model_fallback'
  | 'mcp.parse'
  | 'mcp.connect'
  | 'mcp.tools'
  | 'mcp.error'
  | 'service.error'
  | 'service.log'
  | 'service.stderr'
  | 'market.fetch'
  | 'market.install'
  | 'web.account.refresh_failed'
  | 'app_perm grant failed'
  | 'app verify via cdp failed'
  | 'maintenance.log_purge';

/** Every name that can stand in a log line. */
export type LogEvent = { [D in keyof Domains]: Domains[D][keyof Domains[D]] }[keyof Domains] | ComponentEvent;
