/*
 * Tells which brand a text model belongs to and under which heading the chat lists it. Both
 * answers rest on one table of id beginnings; the brand lookup asks the catalogue first, and the
 * heading lookup can take a known brand in place of the id.
 */
import { findTextModel, stripParloPrefix } from '@/models/text/catalogue/models';
import type { TextModelCatalog } from '@/platform/features/textModels';

export type ChatModelFamily = 'DEEPSEEK' | 'CLAUDE' | 'GEMINI' | 'GPT' | '国产' | '其他';

/** How the ids of each brand begin, and the heading under which the chat lists them. */
const textModelBrandMatchers: readonly { brand: string; id: RegExp; family: ChatModelFamily }[] = [
  { brand: 'Claude', id: /^claude-/, family: 'CLAUDE' },
  { brand: 'DeepSeek', id: /^deepseek-/, family: 'DEEPSEEK' },
  { brand: 'Doubao', id: /^doubao-/, family: '国产' },
  { brand: 'Gemini', id: /^gemini-/, family: 'GEMINI' },
  { brand: 'GLM', id: /^glm-/, family: '国产' },
  { brand: 'GPT', id: /^gpt-/, family: 'GPT' },
  { brand: 'Grok', id: /^grok-/, family: '其他' },
  { brand: 'Kimi', id: /^kimi-/, family: '国产' },
  { brand: 'MiniMax', id: /^minimax/i, family: '国产' },
];

/**
 * An empty brand in the catalogue counts as none. The prefix has to go first, because the patterns
 * match at the start of the id.
 */
export const getTextModelBrand = (modelId: string, catalogue: TextModelCatalog): string | undefined =>
  findTextModel(catalogue, modelId)?.brand ||
  textModelBrandMatchers.find(({ id }) => id.test(stripParloPrefix(modelId)))?.brand;

/**
 * A given brand decides alone, and the id isn't tried if it is unknown. Without one, GLM-4.7 is
 * lowered and lands under 国产, while GPT-5.5 in capitals matches nothing and gets 其他.
 */
export function chatModelFamily(modelId: string, brand?: string): ChatModelFamily {
  const matcher = textModelBrandMatchers.find(known =>
    brand
      ? known.brand.toLowerCase() === brand.toLowerCase()
      : // The domestic makers write their ids in any case.
        known.id.test(known.family === '国产' ? modelId.toLowerCase() : modelId),
  );
  return matcher?.family ?? '其他';
}
