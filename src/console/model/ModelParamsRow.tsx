import type { ReactNode } from 'react';
import { modeOptions } from '@/generation/catalogue/choices';
import { modelIcon } from '@/generation/catalogue/icons';
import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { ControlDivider } from '../shell/ControlChip';
import styles from '../shell/controls.module.css';
import { useConsole } from '../store';

/** The model in use and its task. */
export function ModelParamsRow({ taskTypeSlot }: { taskTypeSlot: ReactNode }) {
  const model = getCatalogModel(useConsole(state => state.selectedModelId));
  const Icon = modelIcon(modeOptions.find(({ id }) => id === model?.mode)?.icon ?? '');
  return (
    <>
      <span className={styles.chip} inert>
        <Icon />
        <span>{model?.name}</span>
      </span>
      {taskTypeSlot}
      <ControlDivider />
    </>
  );
}
