import type { ReactNode } from 'react';
import { useReferences } from '../references/store';
import { ControlDivider } from '../shell/ControlChip';
import { useConsole, useConsoleMenu } from '../store';
import { paramsContextOf } from './consoleParams';
import { LipSyncParams } from './lipSync/LipSyncParams';
import { klingLipSyncModelId } from './lipSync/rules';
import { ModelMenu } from './menu/ModelMenu';
import { updateConfig } from './modelState';
import { ParamsPopoverHost } from './ParamsPopoverHost';
import styles from './row.module.css';

function ConsoleParams() {
  const selectedModelId = useConsole(state => state.selectedModelId);
  const activeTaskType = useConsole(state => state.activeTaskType);
  const config = useConsole(state => state.config);
  const ctx = paramsContextOf({ selectedModelId, activeTaskType }, useReferences());
  const menu = useConsoleMenu('params');
  return ctx && <ParamsPopoverHost {...{ ctx, config }} {...menu} setConfig={updateConfig} />;
}

/** The model in use, its task and its parameters. */
export function ModelParamsRow({ taskTypeSlot }: { taskTypeSlot: ReactNode }) {
  const isKlingLipSync = useConsole(state => state.selectedModelId === klingLipSyncModelId);
  return (
    <div className={styles.row}>
      <ModelMenu />
      {taskTypeSlot}
      <ControlDivider />
      {isKlingLipSync ? <LipSyncParams /> : <ConsoleParams />}
      <ControlDivider />
    </div>
  );
}
