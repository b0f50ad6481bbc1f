import { CircleAlert, Scissors, Upload, X } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { createSingleFlight } from '@/common/async';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { zLayers } from '@/kit/zLayers';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { useOpenProject } from '@/projects/open/openProject';
import type { OverlayProps } from '../frame/records';
import styles from './cut.module.css';
import { keepKeysInFrame } from './keepKeysInFrame';
import { useCutInProject } from './useCutInProject';
import { useCutSession } from './useCutSession';

const confirmLoss = () =>
  confirmDialog({
    title: '剪辑还没有保存',
    message: '没能确认最近的剪辑已经保存，现在关闭可能会丢失它们。',
    confirmLabel: '仍然关闭',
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
    () => addLeaveGuard({ save: async () => session.current?.requestClose(), leave: () => leave() }),
    [session],
  );

  function requestExport() {
    frame?.focus();
    session.current?.send('export.request', undefined);
  }
  return (
    <section aria-label="剪辑工作台" className={styles.workbench} style={{ zIndex: zLayers.DRAWER }}>
      <header className={styles.bar}>
        <Scissors size={15} aria-hidden />
        <h2>剪辑工作台</h2>
        <span className={styles.project}>{projectName}</span>
        <Button size="sm" iconLeft={<Upload />} disabled={status !== 'connected'} onClick={requestExport}>
          导出
        </Button>
        <Tooltip content="保存并返回画布" placement="bottom">
          <IconButton label="关闭剪辑工作台" onClick={close}>
            <X />
          </IconButton>
        </Tooltip>
      </header>
      <div className={styles.stage}>
        {isReady && (
          <iframe key={attempt} ref={setFrame} title="剪辑工作台" src="./lumaro/index.html" allowFullScreen />
        )}
        {status === 'starting' && (
          <div className={styles.cover}>
            <Spinner size={24} />
            正在打开剪辑工作台…
          </div>
        )}
        {status === 'failed' && (
          <div role="alert" className={styles.cover}>
            <EmptyState
              icon={<CircleAlert />}
              title="剪辑工作台没能启动"
              hint="已保存的剪辑不受影响。"
              actions={<Button onClick={() => setAttempt(attempt + 1)}>重试</Button>}
            />
          </div>
        )}
      </div>
    </section>
  );
}
