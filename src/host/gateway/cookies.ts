const pairOf = (setCookie: string) => setCookie.split(';', 1)[0] ?? '';

/** The cookie header that a client sends back after these `Set-Cookie` lines. */
export function cookieHeaderFromSetCookie(setCookie: readonly string[]): string {
  return setCookie.map(pairOf).join('; ');
}

/** A cookie header with later `Set-Cookie` lines applied: a new value takes the place of its name's earlier one. */
export function mergeCookieHeader(cookieHeader: string, setCookie: readonly string[]): string {
  const cookies = new Map<string, string>();
  for (const piece of [...cookieHeader.split(';'), ...setCookie.map(pairOf)]) {
    const pair = piece.trim();
    const equals = pair.indexOf('=');
    if (equals > 0) cookies.set(pair.slice(0, equals), pair.slice(equals + 1));
  }
  return [...cookies].map(([name, value]) => `${name}=${value}`).join('; ');
}
