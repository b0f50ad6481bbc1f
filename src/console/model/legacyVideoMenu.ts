/*
 * Builds a menu of video models in which the versions of a family share one entry and the rest
 * stand alone. A family without a matching model is left out. Sorting is stable, so entries of
 * equal rank keep the table's order or that of the incoming list.
 */
import type { CatalogModel } from '@/generation/catalogue/modelCatalog';
import type { ModelMenuEntry } from './availableModels';

/**
 * The patterns must not overlap, or a model would appear in two groups. The closing `$` keeps
 * `kling-v3-omni` out of `kling`.
 */
const groups: readonly [id: string, name: string, models: RegExp][] = [
  ['veo31', 'Veo 3.1', /^veo3\.1/],
  ['veo31-promo', 'Veo 3.1（优惠）', /^veo_3_1/],
  ['seedance', 'Seedance', /^doubao-seedance-/],
  ['vidu', 'Vidu', /^viduq/],
  ['hailuo', 'MiniMax Hailuo', /^MiniMax-Hailuo/],
  ['kling', '可灵', /^kling-v(3|2-6|2-5-turbo)$/],
  ['kling-omni', '可灵 Omni', /^kling-(v3-omni|video-o1)$/],
];

/**
 * Ranks 1 to 3 are single models; both Veo groups come before them at 0, other groups after them
 * at 4.
 */
function rankOf({ id, isGroup }: ModelMenuEntry): number {
  if (isGroup) return id.startsWith('veo31') ? 0 : 4;
  if (id === 'grok-video-3') return 1;
  return id.startsWith('sora-2') ? 2 : 3;
}

/** The older gateway's videos: Veo, then the single models, then the other families. */
export function legacyVideoMenu(models: readonly CatalogModel[]): ModelMenuEntry[] {
  const families = groups.flatMap(([id, name, members]): ModelMenuEntry[] => {
    const versions = models.filter(model => members.test(model.id));
    const [first] = versions;
    return first ? [{ isGroup: true, id, name, icon: first.icon, color: first.color, versions }] : [];
  });
  const singles = models.filter(model => !groups.some(([, , members]) => members.test(model.id)));
  return [...families, ...singles].sort((a, b) => rankOf(a) - rankOf(b));
}
