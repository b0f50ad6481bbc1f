import { boundMentionText, parseMentions } from '@/canvas/model/mentions/parseMentions';
import type { MentionedAsset } from '@/canvas/model/mentions/records';
import { escapeRegExp } from '@/common/texts';

type NamedAsset = Pick<MentionedAsset, 'name' | 'assetId' | 'referenceName'>;

const aliasPattern = '(?:[=＝][^\\s，。,.!?！？；;：:@＠]+)?';

const buildMentionToken = ({ name, assetId, referenceName }: NamedAsset) =>
  boundMentionText(name, assetId, referenceName === name ? undefined : referenceName);

/** A stored prompt as the editor takes it: its mentions bound again, and those that it lacks in front. */
export function rebuildMentionTokens(prompt: string, mentionedAssets: readonly NamedAsset[]): string {
  if (mentionedAssets.length === 0) return prompt.trim();
  const longestFirst = mentionedAssets.toSorted((a, b) => b.name.length - a.name.length);
  const names = longestFirst.map(({ name }) => escapeRegExp(name)).join('|');
  // All names are bound in one pass: a second one would find a short name at the start of a longer one that is bound
  // already.
  const mention = new RegExp(
    `@(?:([^\\u2063@\\n]+)\\u2063assetId=([^\\u2063]+)\\u2063|(${names}))${aliasPattern}`,
    'g',
  );
  const text = prompt
    .replace(mention, (written, boundName?: string, assetId?: string, plainName?: string) => {
      const asset = longestFirst.find(known =>
        plainName ? known.name === plainName : known.name === boundName && known.assetId === assetId,
      );
      return asset ? buildMentionToken(asset) : written;
    })
    .replace(/[^\S\n]{2,}/g, ' ')
    .replace(/(?<!\s)\s+([,，。!?！？；;:：])/g, '$1')
    .trim();
  const bound = new Set(parseMentions(text).map(({ assetId }) => assetId));
  const missing = new Map(
    mentionedAssets
      .filter(({ assetId }) => !bound.has(assetId))
      .map(asset => [asset.assetId, buildMentionToken(asset)]),
  );
  return [...missing.values(), text].filter(Boolean).join(' ');
}
