import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { toAssetUrl } from '@/common/assetUrl';
import { createSerialQueue } from '@/common/async';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { sha256Hex, sha256OfText } from '@/common/contentHash';
import { createLog } from '@/common/log';
import { extensionForMimeType } from '@/common/mediaTypes';
import { readSetting, settingsPrefixes, writeSetting } from '@/common/settings';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { mediaExtensionOf } from '@/storage/assets/persistMedia';
import { storeFile } from '@/storage/assets/storeFile';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { platformMedia } from '@/storage/media/platformMedia';
import type { ProjectCut } from '@/storage/projects/records';
import { assetManager } from '@/storage/services';
import { isNewerBody } from '../bodies/storedBody';
import { projectCloudSync } from '../cloudSync';
import { sweepDeletedMedia } from '../collection/mediaGc';
import { saveWorkbenches } from '../leaving/leaveGuards';
import { indexMirror } from '../lists/indexMirror';
import { listedProject, readProjectsList } from '../lists/projectLists';
import { newProjectId } from '../names';
import { currentProject, useOpenProject } from '../open/openProject';
import { borrowProjectLock } from '../open/tabLock';
import { projectManager, saveCurrentProject } from '../services';
import { decodeCut, encodeCut, isBlankCut, NewerCutError } from './cutDocument';
import { putBackThumbnails, takeOutThumbnails } from './cutThumbnails';
import { cutFilesOf, type EditorCut, type EditorRecord, readEditorCut, writeEditorCut } from './editorCuts';

const log = createLog('projectCuts');

export interface CutForCopy {
  cut: ProjectCut | undefined;
  onCopied(): void;
}

const usualExtensions: Record<string, string> = { image: 'png', video: 'mp4', audio: 'mp3' };

const inTurn = createSerialQueue();
const fetchesInTurn = createSerialQueue();

const markOf = (projectId: string) => `${settingsPrefixes.knownCut}${projectId}` as const;
/** Tells whether the editor's copy or the project's has moved on since. */
const readKnownHash = (projectId: string) => readSetting(markOf(projectId));
/** Stands in its place when the editor has begun anew, since the project's cut could not be read. */
const begunAnew = '';
const noteKnownHash = (projectId: string, { hash }: ProjectCut) => writeSetting(markOf(projectId), hash);
/** Whether the editor's cut is a later state of the project's. Otherwise `prepareCut` settles which one counts. */
const isSuccessorOf = (known: ProjectCut | undefined, projectId: string) =>
  !known || readKnownHash(projectId) === known.hash;

const isOpen = (projectId: string) => currentProject()?.id === projectId;
/** Each is told once: it stays with the cut here, and is tried again with the next change. */
const toldMedia = new Set<unknown>();

function tellOfLeftMedia(media: EditorRecord[]) {
  const news = media.filter(({ id }) => !toldMedia.has(id));
  for (const { id } of news) toldMedia.add(id);
  if (news.length === 0) return;
  const names = news.map(({ name }) => `「${name}」`).join('');
  toast.warning(`剪辑素材${names}无法存入项目：项目的副本、项目包和其他设备上会缺少它。`, 8000);
}

/** Beyond that, reading a film only to compare it costs more than its copy. */
const mostComparedBytes = 512 * 1024 * 1024;

/** The canvas mostly has the same film as a file already. */
async function storeMedium(file: Blob, extension: string): Promise<string> {
  const known = file.size <= mostComparedBytes && (await assetManager.findByHash(await sha256Hex(file)));
  if (
    known &&
    platformHost.capabilities.localFiles &&
    (await platformMedia().checkFileExists?.(known.filePath))
  )
    return toAssetUrl(known.filePath);
  return (await storeFile(file, extension)).url;
}

/** A cut as a text, and the pictures that this names. */
async function writeCut(own: EditorCut) {
  const { cut, thumbnails } = await takeOutThumbnails(own);
  const text = encodeCut(cut);
  return { text, hash: await sha256OfText(text), thumbnails };
}

/** The editor's cut is the one of that hash. Earlier versions had the thumbnails in its text. */
const isCutOf = async (own: EditorCut, hash: string | null) =>
  (await writeCut(own)).hash === hash || (await sha256OfText(encodeCut(own))) === hash;

/** The project has the editor's cut as it is now, with all its media. */
export const isKeptWhole = async (own: EditorCut, { hash, media }: ProjectCut) =>
  own.media.every(({ id }) => media[id]) && (await isCutOf(own, hash));

/** Under the name of its type: read back as another, it would make the cut look edited. */
async function storeThumbnail(picture: string): Promise<string> {
  const file = await readAddressBlob(picture, '');
  return (await storeFile(file, extensionForMimeType(file.type) ?? 'jpg')).url;
}

/** The cut as files. Those that the project has already are taken over. */
async function storeCut(
  projectId: string,
  { media }: EditorCut,
  { text, hash, thumbnails }: Awaited<ReturnType<typeof writeCut>>,
  known: ProjectCut | undefined,
): Promise<ProjectCut> {
  const files = cutFilesOf(projectId);
  const addresses: ProjectCut['media'] = {};
  for (const [name, picture] of thumbnails)
    addresses[name] = known?.media[name] ?? (await storeThumbnail(picture));
  const left: EditorRecord[] = [];
  for (const record of media) {
    const { id, name, type } = record;
    try {
      const file = known?.media[id] ? undefined : await files.get(id);
      const extension = mediaExtensionOf(String(name)) ?? usualExtensions[String(type)] ?? 'bin';
      const address = file ? await storeMedium(file, extension) : known?.media[id];
      if (address) addresses[id] = address;
    } catch (error) {
      log.warn('剪辑素材存入项目失败', name, error);
      left.push(record);
    }
  }
  tellOfLeftMedia(left);
  const document = known?.hash === hash ? known.document : (await storeFile(new Blob([text]), 'json')).url;
  return { hash, document, media: addresses };
}

/** The body of a project that isn't open. Nothing when another window has it. */
const attachToClosed = (projectId: string, cut: ProjectCut, known: ProjectCut | undefined) =>
  borrowProjectLock(projectId, async () => {
    const record = await projectManager.loadProject(projectId, { writable: true, savesItself: true });
    // While the cut's media were stored, another version may have come, or a copy of the project taken this one over.
    if (!record || isNewerBody(record) || record.cut?.hash !== known?.hash) return;
    if (!isSuccessorOf(known, projectId)) return;
    const { timestamp } = (await projectManager.saveProject(projectId, { ...record, cut })).projectData;
    indexMirror.changeEntry(projectId, entry => ({ ...entry, lastModified: timestamp }));
    projectCloudSync.onLocalSaved(projectId);
  });

/** The cut as the project knows it, and with all that the editor has stored of it since. */
async function readCuts(projectId: string): Promise<Record<'known' | 'latest', ProjectCut | undefined>> {
  const { cut: known } = isOpen(projectId)
    ? useOpenProject.getState()
    : ((await projectManager.readLocalCopy(projectId)) ?? {});
  const unchanged = { known, latest: known };
  const own = await readEditorCut(projectId);
  if (!own || (!known && isBlankCut(own))) return unchanged;
  if (!isSuccessorOf(known, projectId)) return unchanged;
  if (known && (await isKeptWhole(own, known))) return unchanged;
  const latest = await storeCut(projectId, own, await writeCut(own), known);
  return known && JSON.stringify(known) === JSON.stringify(latest) ? unchanged : { known, latest };
}

async function keepAsCopy(projectId: string, cut: ProjectCut) {
  const record = await projectManager.loadProject(projectId);
  const entry = listedProject(projectId);
  if (!record || !entry) return;
  const id = newProjectId();
  const systemId = crypto.randomUUID();
  const name = `${entry.name}（另一版剪辑）`;
  const originality = record.originality && { ...record.originality, systemId };
  await projectManager.saveProject(id, { ...record, projectName: name, originality, cut });
  const lastModified = Date.now();
  indexMirror.persistProjectsIndex([{ ...entry, id, name, systemId, lastModified }, ...readProjectsList()]);
  toast.info(`这个项目还有另一版剪辑，已另存为「${name}」`, 8000);
}

/**
 * Where the editor has edits that the project's cut doesn't know, they go on, and that cut gets a project of its own.
 * False when it has none.
 */
async function goOnWithOwn(projectId: string, cut: ProjectCut): Promise<boolean> {
  const own = await readEditorCut(projectId);
  if (!own || isBlankCut(own)) return false;
  if (!(await isCutOf(own, cut.hash))) {
    if (await isCutOf(own, readKnownHash(projectId))) return false;
    await keepAsCopy(projectId, cut);
  }
  noteKnownHash(projectId, cut);
  return true;
}

/** Documents that others have taken the place of. Looking for who else names them takes a while. */
const outdated: string[] = [];
const mostOutdated = 20;

async function keep(projectId: string) {
  if (isOpen(projectId)) {
    if (peekCanvasReadonly()) return;
    const { cut } = useOpenProject.getState();
    if (cut && readKnownHash(projectId) === begunAnew) await goOnWithOwn(projectId, cut);
  }
  const { known, latest: cut } = await readCuts(projectId);
  if (!cut || cut === known) return;
  if (!isOpen(projectId)) await attachToClosed(projectId, cut, known);
  else if (useOpenProject.getState().cut === known && isSuccessorOf(known, projectId)) {
    useOpenProject.setState({ cut });
    await saveCurrentProject({ updateProjectListState: false, awaitsCloud: false });
  }
  // A save can be held back. Noted too early, an older version would take the place of the editor's.
  if ((await projectManager.readLocalCopy(projectId))?.cut?.hash === cut.hash) {
    noteKnownHash(projectId, cut);
    if (known && known.document !== cut.document) outdated.push(known.document);
    if (outdated.length >= mostOutdated) void sweepDeletedMedia(outdated.splice(0));
  } else if (useOpenProject.getState().cut === cut) useOpenProject.setState({ cut: known });
}

/**
 * Brings what the editor has stored of a project's cut into the project, from where copies, packages and other devices
 * get it. Only logs: the editor's own copy is safe.
 */
export const keepCut = (projectId: string): Promise<void> =>
  inTurn(projectId, () => keep(projectId)).catch(error => log.error('剪辑存入项目失败', projectId, error));

/**
 * The cut for a copy of its project, with the last edits. The project itself may give way to another version after
 * that: `onCopied` lets its cut give way too.
 */
export async function takeCutForCopy(projectId: string): Promise<CutForCopy> {
  await saveWorkbenches();
  try {
    // Read out of turn: the work before this may wait for the user's answer.
    const { known, latest: cut } = await readCuts(projectId);
    const media = (await readEditorCut(projectId))?.media ?? [];
    const isWhole = cut && isSuccessorOf(known, projectId) && media.every(({ id }) => cut.media[id]);
    return { cut, onCopied: () => void (isWhole && noteKnownHash(projectId, cut)) };
  } catch (error) {
    log.error('剪辑没有随副本保存', projectId, error);
    return { cut: isOpen(projectId) ? useOpenProject.getState().cut : undefined, onCopied() {} };
  }
}

async function readThumbnail(address: string | undefined): Promise<string | undefined> {
  if (!address) return undefined;
  const picture = await readAddressBlob(address, '').catch(error => log.warn('缩略图读取失败', error));
  return picture ? blobToDataUrl(picture) : undefined;
}

async function restore(project: { id: string; name: string }, cut: ProjectCut): Promise<boolean> {
  let found: EditorCut;
  try {
    const stored = decodeCut(await (await readAddressBlob(cut.document, '')).text());
    found = await putBackThumbnails(stored, name => readThumbnail(cut.media[name]));
  } catch (error) {
    log.warn('剪辑文件读取失败', project.id, error);
    if (error instanceof NewerCutError) {
      toast.warning('剪辑由较新版本的 Tavrel 保存，请先更新 Tavrel', 8000);
      return false;
    }
    // The cut that the editor begins now is no later state of this one, whose file may still come.
    if ([null, cut.hash].includes(readKnownHash(project.id))) writeSetting(markOf(project.id), begunAnew);
    const own = await readEditorCut(project.id);
    return confirmDialog({
      title: '剪辑还没有到这台设备',
      message: '这个项目有剪辑，但目前无法读取它的文件：可能还在同步，或者已经丢失。',
      confirmLabel: own && !isBlankCut(own) ? '先用这里较早的剪辑' : '从空白剪辑开始',
      cancelLabel: '稍后再试',
    });
  }
  await writeEditorCut(project, found);
  noteKnownHash(project.id, cut);
  return true;
}

/** Media that were still on their way when the cut came are looked for again each time. */
async function fetchMissingMedia(projectId: string, { media }: ProjectCut) {
  const own = await readEditorCut(projectId);
  const files = cutFilesOf(projectId);
  let left = 0;
  for (const { id, name } of own?.media ?? []) {
    if (await files.get(id)) continue;
    const address = media[id];
    const file = address
      ? await readAddressBlob(address, '').catch(error => void log.warn('剪辑素材读取失败', name, error))
      : undefined;
    if (file) await files.set({ key: id, value: file });
    else left++;
  }
  if (left > 0) toast.warning(`剪辑里有 ${left} 个素材还不在这台设备上，下次打开剪辑时会再找。`, 8000);
}

/** The cut that the editor has stored is the project's, or a later state of it. */
const hasCut = async (projectId: string, { hash }: ProjectCut) =>
  readKnownHash(projectId) === hash && (await readEditorCut(projectId)) !== undefined;

/** Gives the editor the open project's cut where that has moved on, and loses neither when both have. */
async function settle(project: { id: string; name: string }): Promise<boolean> {
  if (!isOpen(project.id)) return false;
  // A cut that could not be saved has been taken back meanwhile.
  const { cut } = useOpenProject.getState();
  return (
    !cut || (await hasCut(project.id, cut)) || (await goOnWithOwn(project.id, cut)) || restore(project, cut)
  );
}

/**
 * Before the editor opens: gives it the open project's cut when it has none, or an older one. False when the user would
 * rather wait for the cut's files.
 */
export async function prepareCut(): Promise<boolean> {
  const { project, cut } = useOpenProject.getState();
  if (!project || !cut) return true;
  // Without waiting for its turn: large media may just be on their way into the project.
  if (!(await hasCut(project.id, cut)) && !(await inTurn(project.id, () => settle(project)))) return false;
  await fetchesInTurn(project.id, () => fetchMissingMedia(project.id, cut));
  return true;
}
