// The addresses of workspace files carry the access token, which must not leave the page with what is taken from it.

const ADDRESSES = ['src', 'srcset', 'href', 'poster'];
const ADDRESSED = ADDRESSES.map((attribute) => `[${attribute}]`).join();

export function dropAccessTokens(page: DocumentFragment): void {
  for (const { element, attribute, url, density } of tokenAddresses(page)) {
    url.searchParams.delete('token');
    element.setAttribute(attribute, [url.href, ...density].join(' '));
  }
}

export function holdsAccessToken(page: DocumentFragment): boolean {
  return tokenAddresses(page).length > 0;
}

function tokenAddresses(page: DocumentFragment) {
  return [...page.querySelectorAll(ADDRESSED)].flatMap((element) =>
    ADDRESSES.flatMap((attribute) => {
      const value = element.getAttribute(attribute) ?? '';
      const [address = '', ...density] = attribute === 'srcset' ? value.trim().split(/\s+/) : [value];
      const url = URL.parse(address, document.baseURI);
      const isOurs = url?.origin === location.origin && url.searchParams.has('token');
      return isOurs ? [{ element, attribute, url, density }] : [];
    }),
  );
}
