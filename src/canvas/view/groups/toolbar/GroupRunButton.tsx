import { Play } from 'lucide-react';
import { groupRunStore, useGroupRuns } from '@/generation/groupRun/groupRunStore';
import { Button } from '@/kit/controls/Button';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Spinner } from '@/kit/status/Loading';

async function askToStop(groupId: string) {
  const isConfirmed = await confirmDialog({
    title: '停止剩余节点',
    message: '已开始生成的节点会继续完成，尚未开始的不再执行。',
    confirmLabel: '停止剩余',
    danger: false,
  });
  if (isConfirmed) groupRunStore.stop(groupId);
}

export function GroupRunButton({ groupId }: { groupId: string }) {
  const run = useGroupRuns(({ runs }) => runs[groupId]);
  return (
    <Button
      variant="ghost"
      size="sm"
      aria-label="整组执行"
      iconLeft={run ? <Spinner size={14} /> : <Play />}
      disabled={run?.stopping}
      onClick={() => (run ? askToStop(groupId) : groupRunStore.request(groupId))}
    >
      {!run ? '整组执行' : run.stopping ? '停止中' : `执行中 ${run.finished}/${run.total}`}
    </Button>
  );
}
