const words = (list: string) => new Set(list.trim().split(/\s+/));

/** Programs that change neither files nor the system, unless `SIDE_EFFECTS` says how they can be made to. */
export const READ_ONLY_BINS = words(`
  ls dir pwd cd echo printf cat head tail less more grep egrep fgrep rg ag find fd which whereis type command file
  stat wc du df tree realpath readlink dirname basename ps top uptime whoami id groups date cal uname hostname arch
  env printenv history sort uniq cut tr column nl od xxd strings diff cmp comm md5 md5sum shasum sha1sum sha256sum
  cksum jq yq true false test sleep
`);

export const READ_ONLY_SUBCOMMANDS = new Map([
  ['git', words('status log diff show blame shortlog describe ls-files ls-remote rev-parse grep')],
]);

export interface SideEffects {
  /** Short options, found in a cluster too. */
  short?: string;
  /** Long options, found when abbreviated too. */
  long?: string[];
  /** Arguments of any other form. */
  argument?: RegExp;
  /** Options whose value follows, in the same word or the next; needed to tell values from options and operands. */
  valued?: RegExp;
  /** An operand beyond this number is a file to write or a command to run. */
  maxOperands?: number;
}

/** Reads the names of the files to read from a file. */
const NAMES_FROM_FILE = ['files0-from'];
const FIND_ACTIONS = /^(?:-(?:delete|exec|execdir|ok|okdir|fls|x|X|fprint\w*)$|--exec)/;

/** How a program for `jq` or `yq` names files to read. */
const OTHER_FILES = /(?:^|[^.\w$"])(?:import|include|load\w*|strload)\s*["(]/;

/** How a reading program, or a subcommand of one, is made to write or to run something. */
export const SIDE_EFFECTS = new Map<string, SideEffects>(
  Object.entries({
    find: { argument: FIND_ACTIONS },
    fd: { argument: FIND_ACTIONS, short: 'xX', valued: /^-[edtESocj]/ },
    rg: { argument: /^--(?:pre|hostname-bin)(?:=|$)/ },
    ag: { long: ['pager'] },
    sort: { short: 'o', long: ['output', 'compress-program', ...NAMES_FROM_FILE], valued: /^-[ktST]/ },
    uniq: { maxOperands: 1, valued: /^(?:-[fsw]|--(?:skip-fields|skip-chars|check-chars)$)/ },
    xxd: { maxOperands: 1, valued: /^-(?:cols|groupsize|len|seek|offset|name|[cglsonR])/ },
    tree: { short: 'oR' },
    // Puts the words of that file in its place.
    strings: { argument: /^@/ },
    wc: { long: NAMES_FROM_FILE },
    jq: { short: 'fL', long: ['from-file', 'library-path'], argument: OTHER_FILES },
    yq: {
      short: 'is',
      long: ['inplace', 'in-place', 'split-exp', 'split-exp-file', 'from-file'],
      argument: OTHER_FILES,
      valued: /^-[opI]/,
    },
    // The old option `e` shows every process's environment, and with it the keys of whoever runs there.
    ps: { argument: /^(?:[TaegrxjlsuvXcfhnwmHLMSkZ]*e[TaegrxjlsuvXcfhnwmHLMSkZ]*$|-[a-zA-Z]*E|.*environ)/ },
    less: { short: 'oOk', argument: /^(?:\+|--(?:log|lesskey))/i },
    file: { short: 'C', long: ['compile'] },
    printf: { argument: /^-v/ },
    test: { argument: /^-v$/ },
    history: { short: 'acdws' },
    date: { short: 's', long: ['set'], valued: /^-[dfrIv]/ },
    hostname: { short: 'Fb', long: ['file', 'boot'], maxOperands: 0 },
    arch: { maxOperands: 0 },
    // In a submodule, another configuration decides what is run.
    'git log': { long: ['submodule'] },
    'git diff': { long: ['submodule'] },
    'git show': { long: ['submodule'] },
    'git grep': { short: 'O', long: ['open-files-in-pager'] },
    'git ls-remote': { short: 'u', long: ['upload-pack', 'exec'] },
  }),
);
