import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import { checkFileForModel } from '@/generation/catalogue/textModels/fileCapabilities';
import { runMediaJob } from '@/models/media/runMediaJob';
import { shrinkPicture } from '../../conversation/attachments/shrinkPicture';
import { canCarry, loadOf, usualPictureBytes } from '../../conversation/attachments/travel';
import { currentChatModel } from '../../conversation/chatModel';
import type { PendingFile } from './composeMessage';
import { showProblem, useComposer } from './composerStore';

const mediaTypes = ['image', 'video', 'audio'] as const;

/** Models go by the type, which the system doesn't know of every file, as of a phone's `.mov`. */
const withType = (file: File): File =>
  file.type
    ? file
    : new File([file], file.name, { type: mimeTypeForExtension(extensionOf(file.name)) ?? '' });

const isPicture = ({ type }: File) => type.startsWith('image/');

/** Why a model won't take the file. A picture is judged by its size after shrinking. */
function refusal(file: File, modelId: string): string | undefined {
  const { name, type } = file;
  const size = isPicture(file) ? Math.min(file.size, usualPictureBytes) : file.size;
  const check = checkFileForModel(modelId, { name, type, size });
  return check.supported ? undefined : check.reason || '不支持的文件类型';
}

/** Reads a file for the model. Fails with a text for the user. */
async function readFile(file: File, modelId: string): Promise<PendingFile> {
  const problem = modelId && refusal(file, modelId);
  if (problem) throw new Error(problem);
  const type = mediaTypes.find(kind => file.type.startsWith(`${kind}/`)) ?? 'document';
  const pending: PendingFile = { id: crypto.randomUUID(), file, type, url: '' };
  const url = await bytesFor(pending, modelId);
  return { ...pending, url, ...(url && { load: loadOf({ url, name: file.name }) }) };
}

/** A file's data URL; empty when the model would get no more than its name. */
export async function bytesFor({ file, type, url }: PendingFile, modelId: string): Promise<string> {
  if (!canCarry({ fileType: type, name: file.name, size: file.size }, modelId)) return '';
  if (url) return url;
  try {
    return await (type === 'image' ? shrinkPicture(file) : runMediaJob('dataUrl', file));
  } catch {
    throw new Error(`文件读取失败: ${file.name}`);
  }
}

let reading: Promise<unknown> = Promise.resolve();

/** Resolves when all added files are read. A question waits for this. */
export const filesAreRead = (): Promise<unknown> => reading;

async function take(files: readonly File[], modelId: string): Promise<void> {
  const results = await Promise.allSettled(files.map(file => readFile(file, modelId)));
  const added = results.flatMap(result => (result.status === 'fulfilled' ? result.value : []));
  const failed = results.find(result => result.status === 'rejected');
  useComposer.setState(state => ({
    files: [...state.files, ...added],
    reading: Math.max(0, state.reading - files.length),
  }));
  showProblem(failed?.reason.message);
}

/**
 * Adds picked, pasted or dropped files, pictures first. Accepted files are added even when others are refused. With an
 * empty model id, all are accepted.
 */
export function addComposerFiles(chosen: readonly File[], modelId = currentChatModel()): void {
  if (chosen.length === 0) return;
  const files = chosen.map(withType);
  useComposer.setState(state => ({ reading: state.reading + files.length }));
  const ordered = [...files.filter(isPicture), ...files.filter(file => !isPicture(file))];
  reading = Promise.all([reading, take(ordered, modelId)]);
}
