import { isAutoNumberName, validateAssetName } from '@/canvas/model/mentions/assetName';
import { decodeAssetText } from '@/common/assetUrl';

/** The first of the node's names that isn't a mere number, else that of its address. */
export function videoDisplayName(names: readonly (string | undefined)[], url: string): string {
  const own = names.map(name => name?.trim()).find(name => name && !isAutoNumberName(name));
  if (own) return own;
  const path = url.replace(/[?#].*$/, '').replace(/^[a-z][a-z\d+.-]*:\/*/i, '');
  return decodeAssetText(path.split(/[\\/]/).at(-1) ?? '').trim() || '视频';
}

type Rename = { name: string; changed: boolean } | { error: string };

/** A blank name changes nothing. */
export function validateRename(input: string, current: string): Rename {
  const kept = { name: current, changed: false };
  if (!input.trim()) return kept;
  const verdict = validateAssetName(input.trim());
  if (!verdict.ok) return { error: verdict.error };
  return verdict.name ? { name: verdict.name, changed: verdict.name !== current } : kept;
}
