import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNode } from '@/canvas/model/records';
import { textOrEmpty } from '@/common/texts';
import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { serializeChain } from '@/market/chain/serializeChain';
import type { PublishedWork } from '@/market/publish/useSubmission';
import type { TtsHistoryConfig, TtsHistoryEntry } from '../records';
import { scriptBodyOf } from '../script/plainScript';

interface PlazaVoices {
  voiceLabel?(voiceId: string): string;
  /** The user's own voices stay unnamed. */
  isPublicVoice?(voiceId: string): boolean;
}

/** The settings, each with the value that changes nothing. */
const numericSettings = [
  { key: 'pitchRate', label: '音调', usual: 0 },
  { key: 'speechRate', label: '语速', usual: 0 },
  { key: 'loudnessRate', label: '音量', usual: 0 },
  { key: 'pitch', label: '音调', usual: 1 },
  { key: 'rate', label: '语速', usual: 1 },
  { key: 'volume', label: '音量', usual: 60 },
];

/** The instruction to the voice, for which each engine has a name of its own. */
function instructionOf({ speechMode, subMode, instruction, instructText }: TtsHistoryConfig): string {
  return speechMode === 'instruct' || subMode === 'instruct'
    ? textOrEmpty(instruction) || textOrEmpty(instructText)
    : '';
}

function voicesOf({ config = {}, voiceName }: TtsHistoryEntry): string[] {
  const references = (Array.isArray(config.refItems) ? config.refItems : [])
    .filter(item => item?.kind === 'voice')
    .map(({ speaker, name }) => textOrEmpty(speaker) || textOrEmpty(name));
  const first = references.length > 0 ? references : [textOrEmpty(config.voiceId) || voiceName];
  return [...new Set([...first, textOrEmpty(config.voiceId2)])].filter(Boolean);
}

/** How a speech was made, as its buyers read it. */
export function buildPlazaAudioParams(
  entry: TtsHistoryEntry,
  { voiceLabel = id => id, isPublicVoice = () => true }: PlazaVoices = {},
) {
  const { provider, seg, config = {} } = entry;
  const all = voicesOf(entry);
  const voices = all.filter(isPublicVoice);
  const shownVoices = [
    ...voices.map(voiceLabel),
    ...(voices.length < all.length ? ['自有音色（不公开）'] : []),
  ];
  const instruction = instructionOf(config);
  const numbers = numericSettings.flatMap(({ key, label, usual }) => {
    const value = config[key];
    return typeof value === 'number' && Number.isFinite(value) && value !== usual
      ? [{ key, label, value }]
      : [];
  });
  return {
    params: {
      ttsProvider: provider,
      ttsModel: seg,
      ...(voices.length > 0 && { voices }),
      ...(instruction && { instruction }),
      ...Object.fromEntries(numbers.map(({ key, value }) => [key, value])),
    },
    paramsSummary: [
      shownVoices.length > 0 && `音色：${shownVoices.join('、')}`,
      instruction && `语音指令：${instruction}`,
      ...numbers.map(({ label, value }) => `${label} ${value}`),
    ]
      .filter(Boolean)
      .join(' · '),
  };
}

/** A speech as the plaza takes works: a chain of one node, which is on no canvas. `audio` is a stored file. */
export function plazaWorkOf(
  entry: TtsHistoryEntry,
  audio: string,
  voices: PlazaVoices,
): Pick<PublishedWork, 'chain' | 'nodes'> {
  const { params, paramsSummary } = buildPlazaAudioParams(entry, voices);
  const node: CanvasNode = {
    id: `tts-plaza-${entry.id}`,
    type: 'UNIVERSAL',
    position: { x: 0, y: 0 },
    data: withoutUndefined({
      mode: 'AUDIO',
      status: 'success',
      audio,
      prompt: scriptBodyOf(entry),
      apiModel: entry.seg || `TTS-${entry.provider}`,
      modelName: getCatalogModel(entry.seg)?.name,
      paramsSummary: paramsSummary || undefined,
    }),
  };
  const chain = serializeChain(node.id, [node], []);
  return {
    nodes: [node],
    chain: { ...chain, nodes: chain.nodes.map(one => ({ ...one, data: { ...one.data, params } })) },
  };
}
