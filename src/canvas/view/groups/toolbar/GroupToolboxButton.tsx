import { Boxes } from 'lucide-react';
import { useOpenNodesValue } from '@/canvas/model/hooks';
import { groupDescendants } from '@/canvas/model/members';
import type { GroupNode } from '@/canvas/model/records';
import { groupRunStore, useGroupRuns } from '@/generation/groupRun/groupRunStore';
import { requestSave } from '../../toolbox/dialogs/toolboxModalStore';
import { useToolboxList } from '../../toolbox/toolboxList';
import { HintedButton } from './HintedButton';

export function GroupToolboxButton({ group }: { group: GroupNode }) {
  const { ready, available, list } = useToolboxList();
  useGroupRuns(({ runs }) => runs);
  const busyIds = groupRunStore.busyNodeIds();
  const isBusy = useOpenNodesValue(nodes =>
    groupDescendants(group.id, nodes).some(({ id, data }) => data.status === 'loading' || busyIds.has(id)),
  );
  return (
    <HintedButton
      iconLeft={<Boxes />}
      hint={isBusy ? '组内有节点正在生成，完成后再保存' : undefined}
      disabled={isBusy || !ready || !available}
      onClick={() => void requestSave(group.id)}
    >
      {list.some(({ id }) => id === group.data.toolboxId) ? '更新工具箱' : '添加到工具箱'}
    </HintedButton>
  );
}
