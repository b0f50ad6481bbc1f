import { useRef, useState } from 'react';
import { requireGatewayKey } from '@/account/keys/requireGatewayKey';
import { toast } from '@/kit/dialogs/toast';
import type { MusicWork } from '../../model/musicWork';
import type { MusicWorkbenchActions } from '../../state/musicWorkbench';
import { regenerateSong } from './regenerateSong';

export function useRegenerateSong(
  song: MusicWork,
  actions: Pick<MusicWorkbenchActions, 'setWallView' | 'select'>,
) {
  const [busy, setBusy] = useState(false);
  const isRunning = useRef(false);

  async function run() {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    try {
      requireGatewayKey();
      const id = await regenerateSong(song);
      actions.setWallView('session');
      actions.select(id);
      toast.info('已按相同参数提交生成任务');
    } catch (error) {
      toast.failure('再次生成失败', error);
    } finally {
      isRunning.current = false;
      setBusy(false);
    }
  }
  return { busy, run };
}
