/** An update takes the page away. What the user has made must outlive it. */

import { runningTasks } from '@/generation/runner/runTables';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { leaveFocusedField } from '@/kit/keys';
import { zLayers } from '@/kit/zLayers';
import { projectCloudSync } from '@/projects/cloudSync';
import { currentProject } from '@/projects/open/openProject';
import { projectActions } from '@/projects/services';
import { flushPendingWrites } from '../leaving/pendingWrites';
import { saveBeforeLeaving } from '../leaving/saveBeforeLeaving';

const saveOrAsk = () => saveBeforeLeaving('不保存并更新');

/** Runs go on behind the home, where nothing shows them. They are paid for, and only some films can be fetched again. */
const confirmAbandoningRuns = (count: number) =>
  confirmDialog({
    title: '还有生成任务没有完成',
    message: `${count} 个任务正在生成。现在更新可能会丢失它们的结果，费用仍可能被扣除。`,
    confirmLabel: '仍然更新',
    cancelLabel: '等它们完成',
    zIndex: zLayers.BLOCKER + 20,
  });

/** False when the user would rather stay with their work. An installation also ends the runs of other windows. */
export async function prepareForInstall(runs = runningTasks.size): Promise<boolean> {
  if (runs > 0 && !(await confirmAbandoningRuns(runs))) return false;
  if (!(await saveOrAsk())) return false;
  await Promise.all([flushPendingWrites(), projectCloudSync.flush(3000)]);
  return true;
}

/** Makes way for the block screen. False when the project has to stay: it couldn't be saved, or a film is being exported. */
export async function putProjectAway(): Promise<boolean> {
  if (!currentProject()) return true;
  // Nobody has clicked anything: a name that is being typed is taken only when its field is left.
  leaveFocusedField();
  if (!(await saveOrAsk())) return false;
  // At once, or what the user goes on doing would be in no save.
  projectActions.handleCloseProject();
  void flushPendingWrites();
  return true;
}
