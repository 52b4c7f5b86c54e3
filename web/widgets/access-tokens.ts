// The addresses of workspace files carry the access token, which must not leave the page with what is taken from it.

export function dropAccessTokens(page: DocumentFragment): void {
  for (const { element, attribute, url } of tokenAddresses(page)) {
    url.searchParams.delete('token');
    element.setAttribute(attribute, url.href);
  }
}

export function holdsAccessToken(page: DocumentFragment): boolean {
  return tokenAddresses(page).length > 0;
}

function tokenAddresses(page: DocumentFragment) {
  return [...page.querySelectorAll('[src], [href]')].flatMap((element) => {
    const attribute = element.hasAttribute('src') ? 'src' : 'href';
    const url = URL.parse(element.getAttribute(attribute) ?? '', document.baseURI);
    return url?.origin === location.origin && url.searchParams.has('token') ? [{ element, attribute, url }] : [];
  });
}
