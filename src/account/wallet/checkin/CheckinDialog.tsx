/*
 * Puts the check-in board in a modal, with one action object driving the board and deciding
 * whether the modal may close.
 */
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { CheckinBoard } from './CheckinBoard';
import { useCheckinAction } from './useCheckinAction';

export function CheckinDialog({ open, onClose }: { open: boolean; onClose(): void }) {
  const action = useCheckinAction(onClose);
  // A close request during the draw is dropped; one while the check-in is still being sent goes
  // through.
  const close = () => action.phase !== 'drawing' && onClose();
  return (
    <GlobalModal open={open} onClose={close} title="每日签到" width={420} sub>
      <CheckinBoard action={action} />
    </GlobalModal>
  );
}
