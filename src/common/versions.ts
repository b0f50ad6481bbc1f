const versionPattern = /^v?(\d+)\.(\d+)\.(\d+)(?:-([a-z]+)(?:\.?(\d+))?)?$/i;

/** A text of this form is also safe as the name of a folder. */
export const isVersion = (text: unknown): text is string =>
  typeof text === 'string' && versionPattern.test(text);

/** Every other tag, "rc" too, ranks below these. */
const tagRanks = new Map([
  ['', 3],
  ['beta', 2],
  ['alpha', 1],
]);

function ranksOf(version: string): number[] {
  const [, major = 0, minor = 0, patch = 0, tag = '', number = 0] = versionPattern.exec(version) ?? [];
  return [major, minor, patch, tagRanks.get(tag.toLowerCase()) ?? 0, number].map(Number);
}

/** 1 when `a` is the higher one, -1 when `b` is. What is no version counts as 0.0.0. */
export function compareVersions(a: string, b: string): number {
  const others = ranksOf(b);
  const differences = ranksOf(a).map((rank, index) => rank - (others[index] ?? 0));
  return Math.sign(differences.find(Boolean) ?? 0);
}
