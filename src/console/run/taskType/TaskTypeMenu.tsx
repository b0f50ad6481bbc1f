import { Lock, LockOpen } from 'lucide-react';
import { modelIcon } from '@/generation/catalogue/icons';
import type { CatalogModel } from '@/generation/catalogue/modelCatalog';
import { taskTypeTable } from '@/generation/catalogue/taskTypeTable';
import { getModelTaskTypeLabel } from '@/generation/rules/taskTypeLabels';
import type { MenuItem } from '@/kit/overlays/MenuList';
import type { TaskType } from '@/models/contract/taskTypes';
import { ChoiceChip } from '../../model/menu/MenuChip';
import type { ByKind } from '../../references/records';
import { type TaskTypeContext, taskTypeContext } from './context';
import styles from './taskTypeMenu.module.css';
import { getTaskTypeUnmetText } from './unmetText';
import { getTaskTypeCountBadge, getTaskTypeValidity } from './validity';

export interface TaskTypeMenuProps {
  model: Pick<CatalogModel, 'id' | 'capabilities' | 'config'>;
  taskType: TaskType | null;
  onPick(taskType: TaskType): void;
  /** The references, with those that mentions name. */
  counts: ByKind<number>;
  /** How many frames the pictures among them make. */
  frames: number;
  currentResolution?: string;
  tabLocked?: boolean;
  /** Left out, the menu has no lock. */
  onToggleTabLock?(): void;
  open: boolean;
  onOpenChange(open: boolean): void;
}

const title = '选择功能';

function TaskIcon({ type }: { type: TaskType }) {
  const Icon = modelIcon(taskTypeTable[type].icon);
  return <Icon aria-hidden />;
}

function CountBadge({ type, context }: { type: TaskType; context: TaskTypeContext }) {
  const badge = getTaskTypeCountBadge(type, context);
  const isBad = getTaskTypeValidity(type, context).imageCountStatus === 'invalid';
  return badge && <small className={`${styles.badge} ${isBad ? styles.bad : ''}`}>{badge}</small>;
}

const subLine = (text: string) =>
  text && (
    <small className={styles.subLine} title={text}>
      {text}
    </small>
  );

/** The tasks that a model can do, each with whether the references fit it. */
export function TaskTypeMenu(props: TaskTypeMenuProps) {
  const { model, taskType, tabLocked = false, onToggleTabLock, open, onOpenChange } = props;
  if (model.capabilities.length === 0) return null;
  const context = taskTypeContext(model, props.counts, props.currentResolution, props.frames);

  const rows = model.capabilities.map(
    (type): MenuItem => ({
      key: type,
      icon: <TaskIcon type={type} />,
      label: (
        <>
          {getModelTaskTypeLabel(type, context)}
          <CountBadge type={type} context={context} />
          {subLine(getTaskTypeUnmetText(type, taskTypeTable[type].label, context))}
        </>
      ),
      selected: type === taskType,
      onSelect: () => props.onPick(type),
    }),
  );
  const lock: MenuItem = {
    key: 'lock',
    icon: tabLocked ? <Lock /> : <LockOpen />,
    label: <>锁定功能标签{subLine(tabLocked ? '已锁定：只能手动切换功能' : '当前随选中节点自动切换功能')}</>,
    selected: tabLocked,
    onSelect: onToggleTabLock,
  };
  return (
    <ChoiceChip
      open={open}
      onOpenChange={onOpenChange}
      className={styles.chip}
      minWidth={240}
      heading={title}
      icon={taskType && <TaskIcon type={taskType} />}
      label={taskType ? getModelTaskTypeLabel(taskType, context) : title}
      marks={
        <>
          {taskType && <CountBadge type={taskType} context={context} />}
          {tabLocked && <Lock className={styles.lock} aria-label="已锁定" />}
        </>
      }
      items={onToggleTabLock ? [...rows, { key: 'line', separator: true }, lock] : rows}
    />
  );
}
