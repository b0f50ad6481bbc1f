import { z } from 'zod';
import { accountSiteBaseUrl } from '@/account/site';
import { comicPlanKeys } from '../planKeys';
import { defaultStyleId } from '../project/comicProject';
import type { ComicImageModel, ComicPromptBlock, ComicPromptSet, ComicStylePreset } from '../records';
import { planPresets } from './builtIn/planPresets';
import { stylePresets } from './builtIn/stylePresets';
import type { ComicConfig } from './config';

const text = z.string().nullish().catch(undefined);
const number = z.number().optional().catch(undefined);
const off: readonly unknown[] = [false, 0, '0', 'false'];
/** The site's databases know no booleans, so numbers and texts count too. A missing value means enabled. */
const enabled = z
  .unknown()
  .optional()
  .transform(value => !off.includes(value));
const flag = z
  .unknown()
  .optional()
  .transform(value => Boolean(value) && !off.includes(value));
const texts = z.array(z.string());

const blockRow = z.object({
  category: z.string().min(1),
  block_key: z.string().min(1),
  title: text,
  content: text,
  sort: number,
  enabled,
});

const styleRow = z.object({
  style_id: z.string().min(1),
  name: text,
  content: text,
  badge: text,
  subtitle: text,
  use_cases: text,
  tags: texts.optional().catch(undefined),
  preview_url: text,
  is_default: flag,
  is_builtin: z.union([z.undefined(), flag]).optional(),
  sort: number,
  enabled,
});

const modelRow = z.object({
  model_id: z.string().min(1),
  display_name: text,
  group_name: text,
  capabilities: texts.catch([]),
  is_default: flag,
  sort: z.number().catch(0),
  enabled,
});

/** Reads a list row by row: a broken row is left out, the others stay. */
const rowsOf = <Row>(row: z.ZodType<Row>, list: unknown): Row[] =>
  Array.isArray(list) ? list.flatMap(item => row.safeParse(item).data ?? []) : [];

const shippedPicture = /^\/?comic\//;

/** The address of a style's sample picture. Shipped pictures lie beside the page, all others on the site. */
function pictureAddress(reference: string): string | undefined {
  if (shippedPicture.test(reference)) return `/${reference.replace(/^\//, '')}`;
  const site = accountSiteBaseUrl() || undefined;
  return URL.canParse(reference, site) ? new URL(reference, site).href : undefined;
}

type LayeredBlock = Omit<ComicPromptBlock, 'overridden'>;

const blockKeyOf = (category: string, blockKey: string) => `${category}::${blockKey}`;

const ownBlocks: readonly LayeredBlock[] = comicPlanKeys.map((blockKey, sort) => ({
  category: 'preset',
  blockKey,
  compositeKey: blockKeyOf('preset', blockKey),
  title: planPresets[blockKey].name,
  content: planPresets[blockKey].instruction,
  sort,
  source: 'default',
}));

function layerBlocks(
  blocks: Map<string, LayeredBlock>,
  config: ComicConfig | undefined,
  source: 'cache' | 'server',
) {
  for (const row of rowsOf(blockRow, config?.prompt_set?.blocks)) {
    const compositeKey = blockKeyOf(row.category, row.block_key);
    const earlier = blocks.get(compositeKey);
    if (!row.enabled) blocks.delete(compositeKey);
    else {
      blocks.set(compositeKey, {
        category: row.category,
        blockKey: row.block_key,
        compositeKey,
        title: row.title ?? earlier?.title ?? '',
        content: row.content ?? earlier?.content ?? '',
        sort: row.sort ?? earlier?.sort ?? 0,
        source,
      });
    }
  }
}

function withOverride(block: LayeredBlock, overrides: Record<string, string>): ComicPromptBlock {
  const override = Object.hasOwn(overrides, block.compositeKey) ? overrides[block.compositeKey] : undefined;
  if (typeof override !== 'string' || override === block.content) return { ...block, overridden: false };
  return { ...block, content: override, overridden: true, source: 'override' };
}

const categories = ['preset', 'story', 'emotion'];

function rankOf({ category }: ComicPromptBlock): number {
  const rank = categories.indexOf(category);
  return rank < 0 ? categories.length : rank;
}

const ownStyles: readonly ComicStylePreset[] = stylePresets.map((preset, sort) => ({
  ...preset,
  tags: [],
  previewImage: pictureAddress(`comic/style-previews/${preset.styleId}.png`),
  isDefault: preset.styleId === defaultStyleId,
  isBuiltin: true,
  sort,
  source: 'default',
}));

function layerStyles(styles: Map<string, ComicStylePreset>, config: ComicConfig | undefined) {
  for (const row of rowsOf(styleRow, config?.styles)) {
    const earlier = styles.get(row.style_id);
    if (!row.enabled) styles.delete(row.style_id);
    else {
      styles.set(row.style_id, {
        styleId: row.style_id,
        name: row.name ?? earlier?.name ?? '',
        content: row.content ?? earlier?.content ?? '',
        badge: row.badge ?? earlier?.badge,
        subtitle: row.subtitle ?? earlier?.subtitle,
        useCases: row.use_cases ?? earlier?.useCases,
        tags: row.tags ?? earlier?.tags ?? [],
        previewImage: (row.preview_url && pictureAddress(row.preview_url)) || earlier?.previewImage,
        isDefault: row.is_default,
        isBuiltin: row.is_builtin ?? earlier?.isBuiltin ?? false,
        sort: row.sort ?? earlier?.sort ?? 0,
        source: 'server',
      });
    }
  }
}

const modelsOf = (list: unknown): ComicImageModel[] =>
  rowsOf(modelRow, list)
    .filter(row => row.enabled)
    .map(row => ({
      modelId: row.model_id,
      displayName: row.display_name ?? undefined,
      groupName: row.group_name ?? undefined,
      capabilities: row.capabilities,
      isDefault: row.is_default,
      sort: row.sort,
    }))
    .toSorted((a, b) => a.sort - b.sort || a.modelId.localeCompare(b.modelId));

/** Builds the set in layers: the studio's own, the site's cached and present answers, then the project's overrides. */
export function resolveComicPromptSet(
  server: ComicConfig | undefined,
  cached: ComicConfig | undefined,
  overrides: Record<string, string> = {},
): ComicPromptSet {
  const layered = new Map(ownBlocks.map(block => [block.compositeKey, block]));
  layerBlocks(layered, cached, 'cache');
  layerBlocks(layered, server, 'server');
  const blocks = [...layered.values()]
    .map(block => withOverride(block, overrides))
    .toSorted((a, b) => rankOf(a) - rankOf(b) || a.sort - b.sort || a.blockKey.localeCompare(b.blockKey));
  const styles = new Map(ownStyles.map(style => [style.styleId, style]));
  layerStyles(styles, cached);
  layerStyles(styles, server);
  return {
    version: server?.prompt_set?.version ?? cached?.prompt_set?.version ?? null,
    blocks,
    blocksByKey: Object.fromEntries(blocks.map(block => [block.compositeKey, block])),
    styles: [...styles.values()].toSorted((a, b) => a.sort - b.sort || a.styleId.localeCompare(b.styleId)),
    models: modelsOf(server?.models ?? cached?.models),
  };
}
