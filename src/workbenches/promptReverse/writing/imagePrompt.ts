import { isRecord } from '@/common/isRecord';
import type { AnalysisDeps } from '../asking/requestAnalysisJson';
import { PromptReverseError } from '../asking/reverseError';
import { ruleIdentity } from '../config/ruleLibrary';
import { fillTemplate } from '../config/templates';
import { textOf } from '../model/values';
import type { Analysis, PromptReference } from '../records';
import { askAdapter } from './adapterRequest';
import { lightingFacts, speaksOfLighting } from './lighting';
import { normalisePhrases, stripSubtitleWording, withPlainNegation } from './phrases';
import type { ImageStageResult, StageInput } from './stages';

/** The reference to the analysed picture itself. */
export const sourceImageReference: PromptReference = {
  token: '@【原图】',
  name: '原图',
  role: '待反推的原图',
  source: 'source_image',
  timestamp_ms: 0,
};

const lightingLabel = '原图光影：';
const geometryMark = '【原图画幅约束】';

interface ClosingTexts {
  lightingGuidance: string;
  geometryTemplate: string;
}

/** Adds the lighting and framing that the model's prompt leaves out. Applied twice, it adds nothing more. */
export function finishImagePrompt(
  prompt: string,
  analysis: Analysis,
  { lightingGuidance, geometryTemplate }: ClosingTexts,
): string {
  const [before = ''] = prompt.split(`\n${lightingLabel}`, 1);
  const body = withPlainNegation(before.replaceAll(lightingGuidance, '').trim());
  const facts = lightingFacts(analysis.lighting_profile)
    .filter(fact => !fact.isIn(body))
    .map(({ text }) => text);
  const lighting = speaksOfLighting(body) ? '' : normalisePhrases(analysis.lighting);
  const missing = [lighting, ...facts].filter(Boolean);
  const lines = [body, ...(missing.length > 0 ? [`${lightingLabel}${missing.join('；')}。`] : [])];
  const text = [...lines, lightingGuidance].join('\n');
  const { source_geometry: geometry } = analysis;
  if (!isRecord(geometry) || !('width' in geometry)) return text;
  const rest = text.startsWith(geometryMark) ? text.split('\n').slice(1).join('\n') : text;
  return `${fillTemplate(geometryTemplate, geometry)}\n${rest}`;
}

/** Writes a picture's prompt from its analysis. Costs one request. */
export async function writeImagePrompt(input: StageInput, deps?: AnalysisDeps): Promise<ImageStageResult> {
  const { prompts, ruleLibrary } = input.cfg;
  const { sceneMode, targetModel } = input.options;
  const { json, raw } = await askAdapter(
    input,
    {
      targetModel,
      references: [sourceImageReference],
      audio: { has_audio: false },
      check(answer) {
        if (!textOf(answer.prompt)) throw new PromptReverseError('AI_RESPONSE_INVALID', '图片提示词为空。');
      },
    },
    deps,
  );
  const prompt = finishImagePrompt(textOf(json.prompt), input.analysis, {
    lightingGuidance: prompts.lightingGuidance,
    geometryTemplate: prompts.imageGeometryTemplate,
  });
  return {
    prompt,
    displayText: stripSubtitleWording(prompt, { subtitlesEnabled: false }),
    ...ruleIdentity(ruleLibrary, { sceneMode, targetModel }),
    rawAdapter: raw,
  };
}
