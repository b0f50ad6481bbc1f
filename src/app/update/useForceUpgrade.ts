import { useEffect } from 'react';
import { create } from 'zustand';
import { createSingleFlight } from '@/common/async';
import { every } from '@/common/every';
import { listen } from '@/common/listen';
import { createLog } from '@/common/log';
import { together } from '@/common/together';
import { toast } from '@/kit/dialogs/toast';
import { type ForceUpgradeInfo, runForceUpgradeCheck } from '@/platform/update/forceUpgrade';
import { readWebBuild, type WebBuild } from '@/platform/update/webBuild';
import { forgetDownloadBelow } from './download';
import { putProjectAway } from './keepWork';
import { useUpgradeBlock } from './pageState';

const everyMs = 300_000;
const restAfterFocusMs = 60_000;

const useVerdict = create<{ info?: ForceUpgradeInfo; webUpdate?: WebBuild }>(() => ({}));
const singleFlight = createSingleFlight<'evaluation', void>();
let finishedAt = 0;

async function decide() {
  const [decision, deployed] = await Promise.all([runForceUpgradeCheck(), readWebBuild()]);
  if (deployed && deployed.build !== useVerdict.getState().webUpdate?.build) {
    useVerdict.setState({ webUpdate: deployed });
  }
  if (decision.blocked) {
    // A project that has to stay is asked again the next time.
    if (!(await putProjectAway())) {
      toast.warning('这个版本已停止服务，请完成并保存手头的工作后更新。', 8000);
      return;
    }
    forgetDownloadBelow(decision.info.minVersion);
  }
  useVerdict.setState({ info: decision.blocked ? decision.info : undefined });
  useUpgradeBlock.setState({ isBlocked: decision.blocked });
}

const evaluate = () =>
  singleFlight.run('evaluation', async () => {
    await decide().catch(error => createLog('useForceUpgrade').error('evaluate threw:', error));
    finishedAt = Date.now();
  });

function watch(): () => void {
  void evaluate();
  return together(
    every(everyMs, evaluate),
    listen(window, 'focus', () => Date.now() - finishedAt >= restAfterFocusMs && evaluate()),
  );
}

/** Asks again and again whether this version may be used: a block can come, and be lifted, while the studio runs. */
export function useForceUpgrade() {
  useEffect(watch, []);
  return { ...useVerdict(), retry: evaluate };
}
