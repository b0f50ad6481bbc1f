import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { mayDropTexts } from '@/kit/overlays/unsavedTexts';
import { zLayers } from '@/kit/zLayers';
import { leaveWorkbenches } from '@/projects/leaving/leaveGuards';
import { currentProject, useOpenProject } from '@/projects/open/openProject';
import { projectActions, saveCurrentProject } from '@/projects/services';
import { hasUnsyncedLocalCopy } from '@/storage/projects/unsyncedMarks';
import { autosave } from '../canvas/services';

/** A result that arrives during the save would be neither in the file nor in the journal. A text that streams never rests. */
async function saveUntilStill(savesLeft = 3): Promise<boolean> {
  const { nodes } = openDocument;
  if (!(await autosave.saveNow())) return false;
  return openDocument.nodes === nodes || savesLeft === 1 || saveUntilStill(savesLeft - 1);
}

/** True when the canvas holds nothing that isn't stored. A save that the sync has held back doesn't count. */
export async function saveChanges(): Promise<boolean> {
  const project = currentProject();
  return !project || peekCanvasReadonly() || !autosave.hasUnsavedChanges(project.id) || saveUntilStill();
}

/** Browser edition: the save has reached this browser, but not the cloud. */
const notUploaded = {
  title: '改动还没有上传到云端',
  message: '最近的改动只保存在这个浏览器里，联网后会自动上传。在那之前，退出登录或重置会丢失它们。',
  confirmLabel: '仍要继续',
};

/** Whether what was saved since then has reached this browser, and the cloud has yet to get it. */
function isOnlyHere(since: number): boolean {
  const project = currentProject();
  return project !== null && project.lastModified >= since && hasUnsyncedLocalCopy(project.id);
}

/** Like `saveChanges`. Who waits for a slow line may go on: what this browser has follows by itself. */
async function saveOrLeaveUpload(): Promise<boolean> {
  const id = 'upload-before-leaving';
  const startedAt = Date.now();
  const { nodes, connections } = openDocument;
  let isOffered = false;
  let isLeft = false;
  let timer: ReturnType<typeof setInterval> | undefined;
  const left = new Promise<boolean>(resolve => {
    function go() {
      isLeft = true;
      const isAsSaved = openDocument.nodes === nodes && openDocument.connections === connections;
      resolve(isAsSaved || saveCurrentProject({ awaitsCloud: false }));
    }
    timer = setInterval(() => {
      if (isOffered || !isOnlyHere(startedAt)) return;
      isOffered = true;
      toast.info('正在上传…', { id, wayOut: { label: '直接返回，稍后自动上传', go } });
    }, 1000);
  });
  const saving = saveChanges().then(isSaved => {
    if (isOffered && !isLeft) toast.info(isSaved ? '已上传' : '稍后自动上传', { id, duration: 3000 });
    return isSaved;
  });
  return Promise.race([saving, left]).finally(() => clearInterval(timer));
}

interface LeavingOptions {
  /** The project stays in this browser and its account, and the upload goes on. */
  mayLeaveUpload?: boolean;
}

/** Saves the open project before it goes away. True when it may go: it is saved, or the user gives the changes up. */
export async function saveBeforeLeaving(
  confirmLabel: string,
  { mayLeaveUpload = false }: LeavingOptions = {},
): Promise<boolean> {
  if (!(await mayDropTexts()) || !(await leaveWorkbenches())) return false;
  const askedAt = Date.now();
  const { baseline } = useOpenProject.getState();
  if (await (mayLeaveUpload ? saveOrLeaveUpload() : saveChanges())) return true;
  // A save that has met a newer version ends with another canvas, and with a copy of this one.
  if (useOpenProject.getState().baseline !== baseline && (await saveChanges())) return true;
  const question = isOnlyHere(askedAt)
    ? notUploaded
    : { title: '项目没有保存', message: '最近的改动没有保存成功，现在离开会丢失它们。', confirmLabel };
  const isGoing = await confirmDialog({ ...question, cancelLabel: '留在项目', zIndex: zLayers.BLOCKER + 20 });
  // The save may have met a conflict, whose answer is being carried out.
  return isGoing && leaveWorkbenches();
}

export async function goHome(): Promise<void> {
  if (await saveBeforeLeaving('不保存并返回', { mayLeaveUpload: true })) projectActions.handleCloseProject();
}
