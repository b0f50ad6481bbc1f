import { Group, LayoutDashboard, Network } from 'lucide-react';
import { isHeard, sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { labelWithShortcut, shortcutText, useKeymap } from '../../commands/keys/keymap';
import { commandNeighbours } from '../../commands/neighbours';
import { handleGroupSelected } from '../../flow/grouping/groupCommands';
import { handleBatchCollage, useSelectedToolbarNodes } from '../../flow/selecting/selectionSummary';
import { FoldByButton } from '../../menus/FoldByButton';
import { onAutoLayoutSelection } from '../layout/autoLayout';
import { BarDivider, SelectionBar } from './SelectionBar';
import styles from './selection.module.css';

const openCollage = (nodeIds: string[]) => sendWindowEvent('orvex_open_collage_editor', { nodeIds });

/** The bar with the actions on several nodes at once. */
export function SelectionToolbar() {
  const nodes = useSelectedToolbarNodes();
  useKeymap();
  const { foldBy } = commandNeighbours;
  const look = { variant: 'ghost', size: 'sm' } as const;
  return (
    <SelectionBar label="所选节点">
      <span className={styles.count}>
        已选 <b>{nodes.length}</b>
      </span>
      <BarDivider />
      <Button
        {...look}
        iconLeft={<Group />}
        title={labelWithShortcut('打组', 'group')}
        onClick={() => handleGroupSelected()}
      >
        打组 <span className="cx-fine">{shortcutText('group')}</span>
      </Button>
      {isHeard('orvex_open_collage_editor') && (
        <Button
          {...look}
          iconLeft={<LayoutDashboard />}
          title="拼图"
          onClick={() => handleBatchCollage(openCollage)}
        >
          拼图
        </Button>
      )}
      <Button
        {...look}
        iconLeft={<Network />}
        title="自动整理选中的节点（其余节点不动）"
        onClick={onAutoLayoutSelection}
      >
        自动整理
      </Button>
      {foldBy && nodes.some(({ canFold }) => canFold) && <FoldByButton onFoldBy={foldBy} />}
    </SelectionBar>
  );
}
