import { useAuthState } from '@/account/authState';
import { askToLogIn } from '@/account/login/askToLogIn';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { toast } from '@/kit/dialogs/toast';

/** Whether the user may order a speech here and now. Says why not. */
export function mayGenerate(): boolean {
  if (!useAuthState.getState().isAuthenticated) {
    void askToLogIn('登录后才能生成配音。');
    return false;
  }
  if (isCanvasReadonly()) toast.info('当前项目不能修改，暂不能生成配音');
  return !isCanvasReadonly();
}
