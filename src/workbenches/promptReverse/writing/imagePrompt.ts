import { isRecord } from '@/common/isRecord';
import { orderAnalysis } from '../asking/orderAnswer';
import type { AnalysisDeps } from '../asking/requestAnalysisJson';
import { PromptReverseError } from '../asking/reverseError';
import { ruleIdentity } from '../config/ruleLibrary';
import { fillTemplate } from '../config/templates';
import { textOf } from '../model/values';
import type { Analysis, PromptReference } from '../records';
import { buildAdapterUserText } from './adapterRequest';
import { lightingFacts, speaksOfLighting } from './lighting';
import { normalisePhrases, stripSubtitleWording, withPlainNegation } from './phrases';
import type { ImageStageInput, ImageStageResult } from './stages';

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
export async function writeImagePrompt(
  { analysis, options, cfg, signal, orders }: ImageStageInput,
  deps?: AnalysisDeps,
): Promise<ImageStageResult> {
  const { prompts, ruleLibrary, models, tuning } = cfg;
  const { sceneMode, targetModel } = options;
  const { json, raw } = await orderAnalysis(
    orders,
    {
      model: models.text,
      system: prompts.adapterSystem,
      user: buildAdapterUserText({
        analysis,
        sceneMode,
        targetModel,
        references: [sourceImageReference],
        audio: { has_audio: false },
        prompts,
        ruleLibrary,
      }),
      temperature: tuning.temperature.adapter,
      timeoutMs: tuning.timeoutMs.prompt,
      signal,
      check(answer) {
        if (!textOf(answer.prompt)) throw new PromptReverseError('AI_RESPONSE_INVALID', '图片提示词为空。');
      },
    },
    deps,
  );
  const prompt = finishImagePrompt(textOf(json.prompt), analysis, {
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
