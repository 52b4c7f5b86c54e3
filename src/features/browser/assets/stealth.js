/** Evens out the traits by which a page can tell an automated browser from a person's. It never throws. */
export default function maskAutomation() {
  if (globalThis.__ostrelStealthApplied) return;
  globalThis.__ostrelStealthApplied = true;
  if (!globalThis.navigator) return;

  const isObject = (value) => typeof value === 'object' && value !== null;
  const shadow = (name, get) => Object.defineProperty(navigator, name, { get, configurable: true });
  const attempt = (step) => {
    try {
      step();
    } catch {
      // A page that resists one step still gets the others.
    }
  };
  const listOf = (records, key) => ({
    ...records,
    length: records.length,
    item: (index) => records[index] ?? null,
    namedItem: (name) => records.find((record) => record[key] === name) ?? null,
  });

  attempt(() => shadow('webdriver', () => undefined));

  attempt(() => {
    if (isObject(globalThis.chrome)) {
      globalThis.chrome.runtime ||= {};
      return;
    }
    const value = { runtime: {}, app: { isInstalled: false }, csi: () => ({}), loadTimes: () => ({}) };
    Object.defineProperty(globalThis, 'chrome', { value, writable: true, configurable: true, enumerable: true });
  });

  attempt(() => {
    if (!navigator.languages?.length) shadow('languages', () => Object.freeze(['zh-CN', 'zh', 'en-US', 'en']));
    if (!navigator.language) shadow('language', () => 'zh-CN');
  });

  attempt(() => {
    const records = [
      { name: 'Chrome PDF Plugin', filename: 'internal-pdf-viewer', description: 'Portable Document Format' },
      { name: 'Chrome PDF Viewer', filename: 'mhjfbmdgcfjbbpaeojofohoefgiehjai', description: '' },
      { name: 'Native Client', filename: 'internal-nacl-plugin', description: '' },
    ].map((record) => ({ ...record, length: 1, item: () => null, namedItem: () => null }));
    const types = [
      { type: 'application/pdf', suffixes: 'pdf', description: 'Portable Document Format', enabledPlugin: records[0] },
      { type: 'text/pdf', suffixes: 'pdf', description: '', enabledPlugin: records[1] },
    ];
    const plugins = { ...listOf(records, 'name'), refresh() {} };
    const mimeTypes = listOf(types, 'type');
    if (!navigator.plugins?.length) shadow('plugins', () => plugins);
    if (!navigator.mimeTypes?.length) shadow('mimeTypes', () => mimeTypes);
  });

  attempt(() => {
    const { permissions } = navigator;
    const query = permissions.query.bind(permissions);
    permissions.query = (descriptor) =>
      descriptor?.name === 'notifications'
        ? Promise.resolve({ state: globalThis.Notification?.permission || 'default', onchange: null })
        : query(descriptor);
  });

  attempt(() => {
    const leftover =
      /^\$[cw]dc_|^(\$chrome_asyncScriptInfo|__webdriver_script_fn|__(webdriver|selenium|driver|fxdriver)_(evaluate|unwrapped))$/;
    for (const name of Object.getOwnPropertyNames(globalThis)) {
      if (leftover.test(name) && !Reflect.deleteProperty(globalThis, name)) Reflect.set(globalThis, name, undefined);
    }
  });

  attempt(() => {
    const { prototype } = HTMLIFrameElement;
    const { get: realWindow, enumerable } = Object.getOwnPropertyDescriptor(prototype, 'contentWindow');
    Object.defineProperty(prototype, 'contentWindow', {
      configurable: true,
      enumerable,
      get() {
        const inner = realWindow.call(this);
        // A window of another origin refuses, and stays as it is.
        attempt(() => {
          if (!inner || isObject(inner.chrome)) return;
          Object.defineProperty(inner, 'chrome', { value: { runtime: {} }, writable: true, configurable: true });
        });
        return inner;
      },
    });
  });
}
