import type { ReactNode } from 'react';
import { useReferences } from '../references/store';
import { ControlDivider } from '../shell/ControlChip';
import { useConsole, useConsoleMenu } from '../store';
import { paramsContextOf } from './consoleParams';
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
  return (
    <div className={styles.row}>
      <ModelMenu />
      {taskTypeSlot}
      <ControlDivider />
      <ConsoleParams />
      <ControlDivider />
    </div>
  );
}
