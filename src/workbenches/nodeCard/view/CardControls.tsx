import { useState } from 'react';
import { groupParloModels } from '@/console/model/availableModels';
import { ChoiceChip } from '@/console/model/menu/MenuChip';
import { modelItems, NamedIcon } from '@/console/model/menu/modelItems';
import { ParamsPopoverHost } from '@/console/model/ParamsPopoverHost';
import { TaskTypeMenu } from '@/console/run/taskType/TaskTypeMenu';
import { videoResolutionOf } from '@/generation/launch/modeParams';
import { countFrames } from '@/generation/launch/references/sentReferences';
import { changeModel, pickTaskType, setParameters, toggleTaskTypeLock } from '../state/actions';
import type { Card } from '../state/card';
import styles from './card.module.css';
import { useCardState } from './useCardState';

type Menu = 'model' | 'task' | 'params';

const heading = '选择生成通道';

/** Chooses the model, the task and the parameters. `onEngage` closes open panels. */
export function CardControls({ card, onEngage }: { card: Card; onEngage(): void }) {
  const state = useCardState(
    card,
    'mode',
    'models',
    'model',
    'taskType',
    'pinnedTaskType',
    'tabLocked',
    'settings',
    'counts',
    'images',
    'sent',
  );
  const { mode, models, model, pinnedTaskType, settings } = state;
  const [openMenu, setOpenMenu] = useState<Menu>();
  const menu = (name: Menu) => ({
    open: openMenu === name,
    onOpenChange(open: boolean) {
      if (open) onEngage();
      setOpenMenu(current => (open ? name : current === name ? undefined : current));
    },
  });

  return (
    <div className={styles.row}>
      <ChoiceChip
        {...menu('model')}
        heading={heading}
        icon={model && <NamedIcon icon={model.icon} />}
        label={model?.name ?? heading}
        items={modelItems(groupParloModels(models, mode), {
          modelId: model?.id ?? '',
          onPick: ({ id }) => changeModel(card, id),
        })}
      />
      {model && (
        <>
          <TaskTypeMenu
            {...menu('task')}
            model={pinnedTaskType ? { ...model, capabilities: [pinnedTaskType] } : model}
            taskType={state.taskType}
            counts={state.counts}
            frames={countFrames(state.images.length, state.counts.image)}
            currentResolution={mode === 'VIDEO' ? videoResolutionOf(model.id, settings) : settings.imageSize}
            tabLocked={state.tabLocked}
            onPick={taskType => pickTaskType(card, taskType)}
            onToggleTabLock={pinnedTaskType ? undefined : () => toggleTaskTypeLock(card)}
          />
          <ParamsPopoverHost
            {...menu('params')}
            ctx={{ model, taskType: state.taskType, counts: state.sent }}
            config={settings}
            setConfig={patch => setParameters(card, patch)}
          />
        </>
      )}
    </div>
  );
}
