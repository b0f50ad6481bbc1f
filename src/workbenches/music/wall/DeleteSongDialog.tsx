import { Trash2 } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { musicJobRunner } from '../jobs/musicJobRunner';
import { songTitle } from '../model/labels';
import type { MusicWork } from '../model/musicWork';
import type { MusicWorkbenchActions, MusicWorkbenchState } from '../state/musicWorkbench';
import { DialogTitle } from '../view/DialogTitle';

interface DeleteSongDialogProps {
  record: MusicWork;
  state: Pick<MusicWorkbenchState, 'player' | 'selectedId' | 'remixSourceId'>;
  actions: MusicWorkbenchActions;
}

export function DeleteSongDialog({ record: { id, title }, state, actions }: DeleteSongDialogProps) {
  async function remove() {
    actions.closeModal();
    if (state.player.id === id) actions.stopPlayer();
    if (state.selectedId === id) actions.closeDrawer();
    if (state.remixSourceId === id) actions.setRemixSource(null);
    try {
      await musicJobRunner.cancel(id);
      toast.success('已删除');
    } catch (error) {
      toast.failure('删除失败', error);
    }
  }

  return (
    <Modal
      sub
      open
      width={400}
      title={<DialogTitle icon={Trash2}>删除「{songTitle({ title })}」？</DialogTitle>}
      initialFocus=".cx-btn-ghost"
      onClose={actions.closeModal}
      footer={
        <>
          <Button variant="ghost" onClick={actions.closeModal}>
            取消
          </Button>
          <Button variant="danger" onClick={remove}>
            删除
          </Button>
        </>
      }
    >
      删除后无法恢复，已插入画布的节点不受影响。
    </Modal>
  );
}
