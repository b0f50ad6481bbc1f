import { escapeRegExp } from '@/common/texts';

const domainEndings = 'com|cn|net|org|io|ai|top|xyz|dev|cc|app|cloud';

const webAddress = /https?:\/\/[^\s"'，。；）)]+/gi;
/**
 * Runs after the vendors' names are gone, so a name inside a domain reads "渠道" already. Starts at the beginning of a
 * word only: within the megabytes of an embedded picture it would look for a dot from every character on.
 */
const bareDomain = new RegExp(
  `(?<![A-Za-z0-9-])(?:(?:[A-Za-z0-9-]|渠道)+\\.)+(?:${domainEndings})\\b(?::\\d+)?(?:/[^\\s"'，。；）)]*)?`,
  'gi',
);
const ipAddress = /\b\d{1,3}(?:\.\d{1,3}){3}(?::\d+)?\b/g;

/** The studio's own settings have pages for some vendors, and its advice names them. */
const ownPage = '设置 → ';

let lastVendors: readonly string[] | undefined;
let lastPattern: RegExp | undefined;

/** One expression for all names, the longest first: one name may be the beginning of another. */
function vendorPattern(vendors: readonly string[]): RegExp | undefined {
  if (vendors !== lastVendors) {
    const names = vendors
      .map(name => name.trim())
      .filter(Boolean)
      .sort((one, other) => other.length - one.length)
      .map(escapeRegExp);
    lastVendors = vendors;
    lastPattern = names.length > 0 ? new RegExp(`(?<!${ownPage})(?:${names.join('|')})`, 'gi') : undefined;
  }
  return lastPattern;
}

/** Hides through whom a request went: addresses and the names of vendors. */
export function maskChannelText(text: string, vendors: readonly string[]): { text: string; masked: boolean } {
  let result = text.replace(webAddress, '渠道地址');
  const names = vendorPattern(vendors);
  if (names) result = result.replace(names, '渠道');
  result = result.replace(bareDomain, '渠道地址').replace(ipAddress, '渠道地址');
  return { text: result.trim(), masked: result !== text };
}
