import { Scissors, Upload } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { createSingleFlight } from '@/common/async';
import { Button } from '@/kit/controls/Button';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { zLayers } from '@/kit/zLayers';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { useOpenProject } from '@/projects/open/openProject';
import type { OverlayProps } from '../frame/records';
import { WorkbenchFrame } from '../frame/WorkbenchFrame';
import styles from './cut.module.css';
import { keepKeysInFrame } from './keepKeysInFrame';
import { useCutInProject } from './useCutInProject';
import { useCutSession } from './useCutSession';

const confirmLoss = () =>
  confirmDialog({
    title: '剪辑还没有保存',
    message: '无法确认最近的剪辑已经保存，现在关闭可能会丢失它们。',
    confirmLabel: '仍要关闭',
    cancelLabel: '留在剪辑',
    zIndex: zLayers.BLOCKER + 20,
  });

/** The video editor: a page of its own, in a frame over the canvas. */
export function CutWorkbench({ onClose }: OverlayProps<unknown>) {
  usePanelTracking('tool.cut');
  const projectName = useOpenProject(state => state.project?.name);
  const [frame, setFrame] = useState<HTMLIFrameElement | null>(null);
  const [attempt, setAttempt] = useState(0);
  const [closing] = useState(createSingleFlight<'close', boolean>);
  const isReady = useCutInProject(onClose);
  const { status, session } = useCutSession(frame);
  useEffect(() => (frame ? keepKeysInFrame(frame) : undefined), [frame]);

  const close = () =>
    closing.run('close', async () => {
      const { confirmed = true, saved = true } = (await session.current?.requestClose()) ?? {};
      const mayClose = confirmed && (saved || (await confirmLoss()));
      if (mayClose) onClose();
      else frame?.focus();
      return mayClose;
    });
  const leave = useEffectEvent(close);
  useEffect(
    () => addLeaveGuard({ save: async () => session.current?.requestSave(), leave: () => leave() }),
    [session],
  );

  function requestExport() {
    frame?.focus();
    session.current?.send('export.request', undefined);
  }
  return (
    <WorkbenchFrame
      title="剪辑工作台"
      icon={<Scissors size={15} />}
      subject={projectName}
      actions={
        <Button size="sm" iconLeft={<Upload />} disabled={status !== 'connected'} onClick={requestExport}>
          导出
        </Button>
      }
      closeHint="保存并返回画布"
      onClose={close}
      ownsKeys
      loading={status === 'starting' ? '正在打开剪辑工作台…' : undefined}
      failure={
        status === 'failed'
          ? {
              title: '剪辑工作台无法启动',
              hint: '已保存的剪辑不受影响。',
              onRetry: () => setAttempt(attempt + 1),
            }
          : undefined
      }
    >
      {isReady && (
        <iframe
          key={attempt}
          ref={setFrame}
          className={styles.page}
          title="剪辑工作台"
          src="./lumaro/index.html"
          allowFullScreen
        />
      )}
    </WorkbenchFrame>
  );
}
