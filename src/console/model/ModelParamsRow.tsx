import type { ReactNode } from 'react';
import { useShallow } from 'zustand/shallow';
import { useReferences } from '../references/store';
import { ControlGroup } from '../shell/ControlChip';
import { useConsole, useConsoleMenu } from '../store';
import { choiceOf, paramsContextOf, sentConfigOf } from './consoleParams';
import { LipSyncParams } from './lipSync/LipSyncParams';
import { klingLipSyncModelId } from './lipSync/rules';
import { ModelMenu } from './menu/ModelMenu';
import { updateConfig } from './modelState';
import { ParamsPopoverHost } from './ParamsPopoverHost';

function ConsoleParams() {
  const choice = useConsole(useShallow(choiceOf));
  const config = sentConfigOf(choice);
  const ctx = paramsContextOf(choice, useReferences());
  const menu = useConsoleMenu('params');
  return ctx && <ParamsPopoverHost ctx={ctx} config={config} {...menu} setConfig={updateConfig} />;
}

/** The model in use, its task and its parameters. */
export function ModelParamsRow({ taskTypeSlot }: { taskTypeSlot: ReactNode }) {
  const isKlingLipSync = useConsole(state => state.modelId === klingLipSyncModelId);
  return (
    <>
      <ControlGroup>
        <ModelMenu />
        {taskTypeSlot}
      </ControlGroup>
      <ControlGroup>{isKlingLipSync ? <LipSyncParams /> : <ConsoleParams />}</ControlGroup>
    </>
  );
}
