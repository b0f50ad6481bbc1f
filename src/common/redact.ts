/**
 * A URL as logs and error texts may show it: without query, fragment and user-info, since keys travel there.
 * A text that isn't a URL loses everything from its first "?" on.
 */
export function redactUrl(address: string): string {
  try {
    const url = new URL(address);
    if (url.protocol === 'data:' || url.protocol === 'blob:') return `${url.protocol}…`;
    return `${url.protocol}//${url.host}${url.pathname}`;
  } catch {
    // Logs are also given what a page took for an address.
    return String(address).replace(/[?#].*$/s, '');
  }
}

const secretPatterns: readonly [RegExp, string][] = [
  [/\b(Bearer\s+)[^\s"',;]+/gi, '$1***'],
  [/\b(sk|ak|pk)-[A-Za-z0-9_-]{8,}/g, '$1-***'],
  // Signed addresses of object stores put their maker's name in front: "X-Tos-Signature", "x-cos-security-token".
  [/([?&](?:[\w-]{1,40}[_-])?(?:key|apikey|token|sign|signature|secret|credential)=)[^&\s"']+/gi, '$1***'],
  [
    /("?(?:authorization|cookie|password|api[_-]?key|(?:access|system|session|security)[_-]?token|secret(?:[_-]?access)?(?:[_-]?key)?)"?\s*[:=]\s*"?)[^"\s,;}]+/gi,
    '$1***',
  ],
];

const ownSecrets = new Set<string>();

/** Hides this secret of the user's wherever it shows: the keys of some services look like any other id. */
export function hideSecret(secret: string): void {
  // A short one is part of ordinary words.
  if (secret.length >= 8) ownSecrets.add(secret);
}

/**
 * Hides keys, tokens and passwords in a text that is going to a log, a report or the user. Shorten the text only
 * afterwards: what a cut leaves of a secret is no longer recognised.
 */
export function maskSecrets(text: string): string {
  let masked = text;
  for (const secret of ownSecrets) masked = masked.replaceAll(secret, '***');
  for (const [pattern, replacement] of secretPatterns) masked = masked.replace(pattern, replacement);
  return masked;
}
