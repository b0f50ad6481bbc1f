/** A page may hold anything, and the patterns below take their time over long texts. */
const longestCandidate = 5000;
const longestLead = 160;

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' };

const decodeEntities = (text: string) =>
  text.replace(
    /&(?:#(\d{1,7})|#x([\da-f]{1,6})|(amp|lt|gt|quot|apos|nbsp));/gi,
    (whole, decimal, hex, name) => {
      if (name) return entities[name.toLowerCase()] ?? whole;
      const code = decimal ? Number(decimal) : Number.parseInt(hex, 16);
      return code <= 0x10ffff ? String.fromCodePoint(code) : whole;
    },
  );

function withoutTags(text: string): string {
  // Behind the last ">" there is no tag, and looking for one from every "<" would take long.
  const end = text.lastIndexOf('>') + 1;
  return text.slice(0, end).replace(/<[^>]*>/g, ' ') + text.slice(end);
}

/** What a share page says, without its markup and without what the platform adds to every text. */
export const cleanCopyText = (text: string): string =>
  withoutTags(decodeEntities(text.slice(0, longestCandidate)))
    .replace(/https?:\/\/\S+/gi, ' ')
    .replace(/复制此?链接.*?打开(抖音|快手|小红书)(看看|观看)?/gis, ' ')
    .replace(/-\s*[^。]{0,100}于\d{8}发布在抖音，.*$/s, '')
    .replace(/-\s*(抖音|快手|小红书)\s*$/, '')
    .replace(/\s+/g, ' ')
    .replace(/^[\s\-|_]+|[\s\-|_]+$/g, '');

const platformOnlyTitles = ['抖音', '抖音短视频', '快手', '快手短视频', '小红书', '小红书视频'];

/** Whether a cleaned text says something about the film. */
function isUsableCopy(text: string): boolean {
  if (/创作的原声|原声中的歌曲/.test(text) || platformOnlyTitles.includes(text)) return false;
  return (text.match(/[A-Za-z0-9\u4e00-\u9fff]/g) ?? []).length >= 8;
}

export interface PageCopy {
  text: string;
  title: string;
}

/** The longest text, below the first other one that is short enough to lead. */
export function pickCopyText(candidates: readonly string[]): PageCopy {
  const usable = candidates.map(cleanCopyText).filter(isUsableCopy);
  const kept: string[] = [];
  for (const text of usable) if (!kept.some(other => other.includes(text))) kept.push(text);
  const [main = ''] = kept.toSorted((a, b) => b.length - a.length);
  const lead = kept.find(text => !main.includes(text) && text.length <= longestLead);
  return {
    text: lead ? `${lead}\n\n${main}` : main,
    title: usable.find(text => text.length <= longestLead) ?? '',
  };
}
