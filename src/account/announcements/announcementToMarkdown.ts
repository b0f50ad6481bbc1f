import { webLinkOf } from '@/platform/openLink';

/** What the back end's editor writes: `[[link:address|text]]`, `[[copy:text]]` and `[[img:address]]`. */
const markers = /\[\[(?:link:([^|\n]+)\|(.+?)|copy:(.+?)|img:(.+?))\]\](?!\])/g;

/** A web address that can't end its brackets early; nothing for any other text. */
const cleanUrl = (address: string) =>
  webLinkOf(address)?.replace(/[\s()[\]<>\\]/g, sign =>
    sign === '(' ? '%28' : sign === ')' ? '%29' : encodeURIComponent(sign),
  );

function inlineCode(text: string): string {
  const longestRun = Math.max(0, ...(text.match(/`+/g) ?? []).map(run => run.length));
  const fence = '`'.repeat(longestRun + 1);
  return [fence, text, fence].join(longestRun > 0 ? ' ' : '');
}

export function announcementToMarkdown(content: string): string {
  return content.replace(markers, (_, link?: string, text = '', copy?: string, image?: string) => {
    if (copy) return inlineCode(copy);
    const url = cleanUrl(link ?? image ?? '');
    if (image) return url ? `![](${url})` : '';
    const label = text.replace(/[[\]\\]/g, '\\$&');
    return url ? `[${label}](${url})` : label;
  });
}
