import { modeOptions } from '@/generation/catalogue/choices';
import { getTaskTypeLabel } from '@/generation/rules/taskTypeLabels';
import { isBusy } from '../model/lipSync/rules';
import { useLipSync } from '../model/lipSync/task';
import { useReferences } from '../references/store';
import { promptInputRef, useConsole } from '../store';
import { useConsolePrice } from './price';
import { handlePrimaryRun, usePrimaryRun } from './primaryRun';
import { RunCluster } from './RunCluster';
import { evaluateRun } from './runChecks';

export function ConsoleRunCluster() {
  const references = useReferences();
  const runStatus = useConsole(state => evaluateRun(state, references).status);
  const taskType = useConsole(state => state.taskType);
  const mode = useConsole(state => state.mode);
  const count = useConsole(state => state.config.count);
  const isLipSyncBusy = useLipSync(({ status }) => taskType === 'LIP_SYNC' && isBusy(status));
  const loading = usePrimaryRun(state => state.loading) || isLipSyncBusy;
  const price = useConsolePrice();
  return (
    <RunCluster
      count={count}
      loading={loading}
      runStatus={runStatus}
      {...price}
      modeLabel={taskType ? getTaskTypeLabel(taskType) : modeOptions.find(({ id }) => id === mode)?.name}
      showCountSelector={taskType !== 'LIP_SYNC'}
      inputRef={promptInputRef}
      onRun={() => void handlePrimaryRun()}
    />
  );
}
