import { toast } from '@/kit/dialogs/toast';
import { editorHooks as editor, localProjects as local } from '../localProjects';
import { copyLocalVersion } from './localCopies';

/** For a project that is about to give way to what another computer has saved in the storage folder. */
export async function keepLocalVersion(projectId: string): Promise<boolean> {
  const copy = await copyLocalVersion({ local, editor }, projectId);
  if (copy) toast.success(`这个项目在另一台电脑上也改过，本机版本已备份为「${copy.name}」`, 8000);
  else toast.error('本机版本备份失败，未加载最新版本');
  return copy !== undefined;
}
