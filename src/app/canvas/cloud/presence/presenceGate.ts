import { projectReadonlyReason, setProjectReadonly } from '@/canvas/model/readonlyState';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { questionAbout } from './peers';
import type { BeatResult, PresenceSession } from './presenceSession';

interface GateOptions {
  session: Pick<PresenceSession, 'opened' | 'refresh' | 'setMode'>;
  /** False once the session has ended: late answers change nothing. */
  isCurrent(): boolean;
  /** This device holds changes that the cloud doesn't. */
  isUnsynced(): Promise<boolean>;
  saveChanges(): Promise<boolean>;
  /** Ends the viewing. */
  makeEditable(): void;
  onViewing(deviceLabel: string): void;
}

const questionOf = (result: BeatResult) =>
  Array.isArray(result) ? questionAbout(result, Date.now()) : undefined;

/** Lets the user choose between editing and viewing while another device edits the project. */
export function createPresenceGate({
  session,
  isCurrent,
  isUnsynced,
  saveChanges,
  makeEditable,
  onViewing,
}: GateOptions) {
  function edit() {
    makeEditable();
    session.setMode('edit');
    void session.refresh();
  }

  async function ask({ peer, message }: NonNullable<ReturnType<typeof questionOf>>) {
    const wantsToEdit = await confirmDialog({
      title: '这个项目正在另一台设备上编辑',
      message,
      confirmLabel: '仍要编辑',
      cancelLabel: '只读查看',
      danger: false,
    });
    const mayView = !wantsToEdit && isCurrent() && (await saveChanges());
    if (!isCurrent()) return;
    if (!wantsToEdit && !mayView) toast.warning('有改动还没保存上，先保持可编辑');
    if (!mayView) return edit();
    onViewing(peer.label);
    setProjectReadonly(true, 'device');
    session.setMode('view');
    void session.refresh();
  }

  return {
    async askOnOpening(): Promise<void> {
      const question = questionOf(await session.opened);
      // With changes of its own this device has no choice left: the conflict question follows.
      if (question && !(await isUnsynced()) && isCurrent() && !projectReadonlyReason()) await ask(question);
    },
    async requestEdit(): Promise<void> {
      const question = questionOf(await session.refresh());
      if (!isCurrent()) return;
      if (question) await ask(question);
      else edit();
    },
  };
}
