import { useShallow } from 'zustand/shallow';
import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { countFrames } from '@/generation/launch/references/sentReferences';
import { sentCounts } from '../../references/derive';
import { readsSelectionItself } from '../../references/selection/limits';
import { useReferences } from '../../references/store';
import { currentResolutionOf, useConsole, useConsoleMenu } from '../../store';
import { TaskTypeMenu } from './TaskTypeMenu';
import { handleTaskTypeTabChange, toggleTabLock } from './tabChange';

export function ConsoleTaskTypeMenu() {
  const model = getCatalogModel(useConsole(state => state.modelId));
  const taskType = useConsole(state => state.taskType);
  const tabLocked = useConsole(state => state.tabLocked);
  const currentResolution = useConsole(currentResolutionOf);
  const countsSelection = useConsole(readsSelectionItself);
  const counts = useReferences(
    useShallow(references => (countsSelection ? references.selectedCounts : sentCounts(references))),
  );
  const pictures = useReferences(({ selectedCounts }) => selectedCounts.image);
  const menu = useConsoleMenu('tasktype');
  if (!model) return null;
  return (
    <TaskTypeMenu
      model={model}
      taskType={taskType}
      tabLocked={tabLocked}
      currentResolution={currentResolution}
      counts={counts}
      frames={countFrames(pictures, counts.image)}
      {...menu}
      onPick={handleTaskTypeTabChange}
      onToggleTabLock={toggleTabLock}
    />
  );
}
