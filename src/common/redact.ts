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

const secretNames =
  'authorization|cookie|password|(?:(?:access|system|session|security|refresh)[_-]?)?token|(?:api|app|access)[_-]?key|' +
  'secret(?:[_-]?access)?(?:[_-]?key)?';

const secretPatterns: readonly [RegExp, string][] = [
  [/\b((?:Bearer|Basic)\s+)[^\s"',;]+/gi, '$1***'],
  [/\b(sk|ak|pk|ark)-[A-Za-z0-9_-]{8,}/g, '$1-***'],
  // Keys of known services, and signed tokens.
  [/\b(AIza|AKID|AKLT|eyJ)[\w.+/=-]{12,}/g, '$1***'],
  // Signed addresses of object stores put their maker's name in front: "X-Tos-Signature", "x-cos-security-token".
  [
    /([?&](?:[\w-]{1,40}[_-])?(?:key|apikey|token|sign|sig|signature|secret|credential)=)[^&\s"']+/gi,
    '$1***',
  ],
  [/(:\/\/[^\s/:@]*:)[^\s/@]+(?=@)/g, '$1***'],
  // A header, to the end of its line.
  [/((?<!["\\])\b(?:authorization|cookie):[ \t]*)[^\r\n"']+/gi, '$1***'],
  // A quoted value, also in JSON that stands in another JSON text.
  [new RegExp(`((?:${secretNames})\\\\+"\\s*:\\s*\\\\+")[^"\\\\]*`, 'gi'), '$1***'],
  [new RegExp(`((?:${secretNames})["']?\\s*[:=]\\s*(["']))(?:\\\\.|(?!\\2)[^\\\\])*`, 'gi'), '$1***'],
  [new RegExp(`(\\b(?!token)(?:${secretNames})\\s*[:=]\\s*)[^"'\\s,;}]+`, 'gi'), '$1***'],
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

/** Addresses, and paths of both kinds: they hold the names of users and of their files. A quoted one may hold blanks. */
const places = [
  /(?<=["'“‘])(?:[a-z]+:)?[\\/][^"'”’]*/gi,
  /(?:[a-z][\w+.-]*:[\\/]|(?<![\w.])[\\/](?=[^\s\\/]+[\\/]))[^\s"')]*/gi,
];

/**
 * A text that leaves the studio by itself, in statistics and reports. It tells what went wrong, and nothing of whom it
 * happened to or what he was making: services quote the request in their answers, prompt and all.
 */
export function textForOthers(text: string): string {
  // Keys are recognised whole, so what is too long is cut afterwards.
  const told = maskSecrets(text)
    .replace(/[[{]\s*[\\"'{[].*$/s, '…')
    .slice(0, 2000);
  return places
    .reduce((masked, place) => masked.replace(place, '<path>'), told)
    .replace(/[\w.+-]+@[\w-]+\.[\w.-]+/g, '<mail>')
    .replace(/\d{7,}/g, '<number>');
}
