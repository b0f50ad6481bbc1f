import { createNewNodeId } from '@/canvas/model/commands/ids';
import { promptReverseViewMode } from '@/canvas/model/promptReverse';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { clearedErrorFields } from '@/canvas/model/runFields';
import { addBesideSource, autoNameFrom, contentNode } from '@/canvas/view/results/besideSource';
import { toast } from '@/kit/dialogs/toast';
import type { PromptReverseSceneMode } from '@/platform/features/promptReverse/ruleLibrary';
import { buildPromptReverseConfig, type PromptReverseConfig } from '../../config/config';
import { readReverseResult } from '../../model/checkpoint';
import { textsIn } from '../../model/values';
import type { PromptReverseOptions, PromptReverseResult, VideoReverseResult } from '../../records';
import { citationOf, shownPrompt } from '../../writing/citations';
import { writeImagePrompt } from '../../writing/imagePrompt';
import { buildSeedancePrompt } from '../../writing/seedancePrompt';
import type { StageInput } from '../../writing/stages';
import { runInNode, writeResult } from './runInNode';
import { localPromptsText, switchedOffText, waitingFields, waitingText } from './startReverse';

export interface RegenerateRequest {
  nodeId: string;
  sceneMode?: PromptReverseSceneMode;
  /** The new target model. Only for pictures. */
  targetModel?: string;
}

const label = '正在重新生成提示词';

/**
 * Whether new prompts can differ from those of a result. A film's are composed from its analysis, which stays: only a
 * template has words of the model's own.
 */
export function canReword({ mediaKind, options, analysis }: PromptReverseResult, sceneMode: string): boolean {
  if (mediaKind === 'image' || [options.sceneMode, sceneMode].includes('template')) return true;
  return textsIn(analysis.warnings).includes(
    buildPromptReverseConfig({ options }).videoPrompts.fallbackWarning,
  );
}

type PromptInput = Omit<StageInput, 'analysis'>;

async function writeFilmPrompts(record: VideoReverseResult, variant: unknown, input: PromptInput) {
  const { fallbackWarning } = input.cfg.videoPrompts;
  const analysis = structuredClone(record.analysis);
  analysis.warnings = textsIn(analysis.warnings).filter(text => text !== fallbackWarning);
  const written = await buildSeedancePrompt({
    ...input,
    analysis,
    references: record.references.map(({ name, role, source, timestampMs }) => ({
      token: citationOf(name),
      name,
      role,
      source,
      timestamp_ms: timestampMs,
    })),
    audio: record.adapterAudio ?? {
      has_audio: record.audio.hasAudio,
      bgm_enabled: record.options.bgmEnabled === true,
      segments: record.audio.segments,
      ...(record.audio.review && { review: record.audio.review }),
    },
  });
  if (written.promptSource === 'fallback') toast.warning(localPromptsText);
  const { prompts, ruleKey, ruleVersion } = written;
  const { displayText } = variant === 'pure' ? prompts.pure : prompts.referenced;
  return { shown: shownPrompt(displayText), fields: { analysis, prompts, ruleKey, ruleVersion } };
}

async function writePicturePrompt({ analysis }: PromptReverseResult, input: PromptInput) {
  const { prompt, displayText, ruleKey, ruleVersion } = await writeImagePrompt({ ...input, analysis });
  return {
    shown: displayText,
    fields: { prompts: { image: { prompt, displayText } }, ruleKey, ruleVersion },
  };
}

/** Writes the prompts of a node that holds the analysis. `subject` is the node from which that comes. */
function writeAnew(
  nodeId: string,
  subject: string,
  record: PromptReverseResult,
  cfg: PromptReverseConfig,
): Promise<void> {
  const { options } = record;
  const variant = contentNode(nodeId)?.data.promptReverseVariant;
  return runInNode({
    nodeId,
    // The run is noted for its own node, so that the source can be analysed meanwhile.
    sourceId: nodeId,
    modelId: cfg.models.text,
    entry: 'readapt',
    describeFailure: text => `重新生成提示词失败：${text}`,
    async work({ signal, pay }) {
      await pay(subject, async orders => {
        const input = { options, cfg, signal, orders };
        const { shown, fields } =
          record.mediaKind === 'video'
            ? await writeFilmPrompts(record, variant, input)
            : await writePicturePrompt(record, input);
        const models = { ...record.models, text: cfg.models.text };
        const next = { ...record, ...fields, models, finishedAt: Date.now() };
        return { patch: { prompt: shown, promptReverse: JSON.stringify(next) } };
      });
      toast.success('已生成新的反推结果');
    },
  });
}

function openConfig(options: PromptReverseOptions): PromptReverseConfig | undefined {
  const cfg = buildPromptReverseConfig({ options });
  if (!cfg.enabled) toast.error(switchedOffText);
  return cfg.enabled && !isCanvasReadonly() ? cfg : undefined;
}

/** Writes a result's prompts anew into a node beside it. Costs one request, and doesn't change the old node. */
export async function regeneratePromptReverse(request: RegenerateRequest): Promise<void> {
  const old = contentNode(request.nodeId);
  const record = old?.data.status === 'success' ? readReverseResult(old.data.promptReverse) : undefined;
  if (!old || !record || (record.mediaKind === 'video' && !record.prompts)) {
    return void toast.error('这个节点没有可重新生成的反推结果');
  }
  const options: PromptReverseOptions = {
    ...record.options,
    ...(request.sceneMode && { sceneMode: request.sceneMode }),
    ...(record.mediaKind === 'image' && request.targetModel && { targetModel: request.targetModel }),
  };
  const cfg = openConfig(options);
  if (!cfg) return;

  const { promptReverseVariant: variant, autoName, refNodeIds = [] } = old.data;
  const nodeId = createNewNodeId();
  const sourceIds = refNodeIds.filter(Boolean);
  const wanted = { ...record, options };
  const data = {
    ...waitingText(cfg, label, sourceIds),
    promptReverseReadaptOf: old.id,
    // The node has its own copy of the analysis, so that a retry works without the old node.
    promptReverse: JSON.stringify(wanted),
    autoName: autoName?.trim() || autoNameFrom(promptReverseViewMode, contentNode(sourceIds[0])),
    ...(record.mediaKind === 'video' && { promptReverseVariant: variant }),
  };
  const { width = 300, height = 300 } = old;
  const size = { width, height };
  const feature = promptReverseViewMode;
  if (!addBesideSource(old.id, data, { id: nodeId, feature, size, fedBy: sourceIds, select: false })) return;
  await writeAnew(nodeId, old.id, wanted, cfg);
}

/**
 * Retries in a node whose prompts couldn't be written. Nodes of earlier versions have no analysis, only the id of the
 * old node.
 */
export async function retryRegenerate(nodeId: string): Promise<void> {
  const { promptReverseReadaptOf, promptReverse } = contentNode(nodeId)?.data ?? {};
  const oldId = String(promptReverseReadaptOf);
  const record = readReverseResult(promptReverse);
  if (!record) return regeneratePromptReverse({ nodeId: oldId });
  const cfg = openConfig(record.options);
  if (!cfg) return;
  writeResult(nodeId, { ...clearedErrorFields, ...waitingFields(cfg, label) });
  await writeAnew(nodeId, oldId, record, cfg);
}
