/*
 * Works out which files a text model accepts and tells the user why a file is refused. The
 * capabilities are laid in three layers: the usual ones, those of the built-in model or its
 * sibling, and those of the current catalogue. A file is then held against the result by size,
 * kind and extension, and the first rule it breaks gives the reason.
 */
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { findTextModel, stripParloPrefix } from '@/models/text/catalogue/models';
import { defaultTextModelCatalog, type TextModelCapabilities } from '@/platform/features/textModels';

/**
 * Makes each group and field required, so the checks below can read limits without testing for
 * gaps.
 */
type Complete = {
  [Group in keyof TextModelCapabilities]-?: Required<NonNullable<TextModelCapabilities[Group]>>;
};

/** Which files a message to a text model may carry. */
export interface ModelFileCapabilities extends Complete {
  id: string;
  name: string;
}

/** The files that nearly every model takes. */
const usualCapabilities: Complete = {
  supports: { image: true, video: false, audio: false, pdf: true, documents: true },
  limits: { maxFileSize: 20, maxImageSize: 20, maxVideoSize: 20, maxDuration: 60 },
  acceptedFormats: {
    images: ['.png', '.jpg', '.jpeg', '.gif', '.webp'],
    videos: ['.mp4'],
    audio: ['.mp3', '.wav'],
    documents: ['.pdf', '.txt', '.csv', '.md'],
  },
};

/** Built-in models that say nothing about files take those of a sibling. */
const aliases = new Map([
  ['claude-opus-4-6', 'claude-opus-4-7'],
  ['deepseek-v3.2', 'deepseek-v4-pro'],
  ['gemini-3-flash-preview', 'gemini-3.5-flash'],
  ['gemini-3.1-pro-preview', 'gemini-3.5-flash'],
  ['glm-4.7', 'deepseek-v4-pro'],
  ['gpt-5.4', 'gpt-5.5'],
  ['gpt-5.4-mini', 'gpt-5.5'],
  ['gpt-5.4-nano', 'gpt-5.5'],
  ['MiniMax-M2.7', 'deepseek-v4-pro'],
]);

/**
 * Merges field by field within a group, but a list of formats is replaced whole: an own list of
 * .png alone drops .jpg.
 */
const overlaid = (base: Complete, own: TextModelCapabilities = {}): Complete => ({
  supports: { ...base.supports, ...own.supports },
  limits: { ...base.limits, ...own.limits },
  acceptedFormats: { ...base.acceptedFormats, ...own.acceptedFormats },
});

export function getModelFileCapabilities(
  modelId: string,
  catalogue = getCurrentTextModelCatalog(),
): ModelFileCapabilities {
  // The sibling is looked up in the built-in catalogue, whatever the current one holds.
  const builtIn = findTextModel(defaultTextModelCatalog, aliases.get(stripParloPrefix(modelId)) ?? modelId);
  const { id = modelId, name = modelId, capabilities } = findTextModel(catalogue, modelId) ?? {};
  // The current catalogue is laid on last, so what it states beats the sibling's values. A model
  // known nowhere keeps the usual capabilities, with its id as its name.
  return { id, name, ...overlaid(overlaid(usualCapabilities, builtIn?.capabilities), capabilities) };
}

type FileFacts = Pick<File, 'name' | 'size' | 'type'>;

const mediaKinds = [
  { kind: 'image', label: '图片', formats: 'images', limit: 'maxImageSize' },
  { kind: 'video', label: '视频', formats: 'videos', limit: 'maxVideoSize' },
  { kind: 'audio', label: '音频', formats: 'audio', limit: 'maxFileSize' },
] as const;

/**
 * Catches every type without a media prefix, an empty one included.
 */
const documents = { kind: 'documents', label: '文档', formats: 'documents', limit: 'maxFileSize' } as const;

function fileProblem({ supports, limits, acceptedFormats }: Complete, { name, size, type }: FileFacts) {
  // Sizes count in units of 1,048,576 bytes. A file of 22,020,096 bytes shows as 21.00MB and
  // breaks a limit of 20; one of exactly 20 passes.
  const megabytes = size / 1_048_576;
  const shown = `${megabytes.toFixed(2)}MB`;
  // Comes before the limits by kind, so a larger limit for videos has no effect beyond this one.
  if (megabytes > limits.maxFileSize) return `文件大小 ${shown} 超过模型限制 ${limits.maxFileSize}MB`;
  // A PDF has a switch of its own and must be settled before the fallback to documents; its
  // extension isn't looked at.
  if (type === 'application/pdf') return supports.pdf ? undefined : '此模型不支持PDF';
  const { kind, label, formats, limit } =
    mediaKinds.find(({ kind }) => type.startsWith(`${kind}/`)) ?? documents;
  if (!supports[kind]) return `此模型不支持${label}`;
  if (megabytes > limits[limit]) return `${label}大小 ${shown} 超过限制 ${limits[limit]}MB`;
  // Lowered to match the lists, so Photo.PNG counts as .png. A name without a dot gives the whole
  // name as its extension.
  const extension = `.${name.split('.').at(-1)?.toLowerCase()}`;
  return acceptedFormats[formats].includes(extension) ? undefined : `不支持的${label}格式: ${extension}`;
}

export function checkFileForModel(
  modelId: string,
  file: FileFacts,
): { supported: true } | { supported: false; reason: string } {
  const reason = fileProblem(getModelFileCapabilities(modelId), file);
  return reason ? { supported: false, reason } : { supported: true };
}
