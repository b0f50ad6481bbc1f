/** An update takes the page away. What the user has made must outlive it. */

import { leaveFocusedField } from '@/kit/keys';
import { projectCloudSync } from '@/projects/cloudSync';
import { currentProject } from '@/projects/open/openProject';
import { projectActions } from '@/projects/services';
import { mayEndPage } from '../leaving/mayEndPage';
import { flushPendingWrites } from '../leaving/pendingWrites';
import { saveBeforeLeaving } from '../leaving/saveBeforeLeaving';

const saveOrAsk = () => saveBeforeLeaving('不保存并更新');

/** False when the user would rather stay with their work. An installation also ends the runs of other windows. */
export async function prepareForInstall(runs?: number): Promise<boolean> {
  if (!(await mayEndPage(runs))) return false;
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
