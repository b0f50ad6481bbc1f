import { LayoutDashboard } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { listenToUndoKeys } from '@/canvas/model/history/undoKeys';
import { createLog } from '@/common/log';
import type { WindowEvents } from '@/common/windowEvents';
import { neighbours } from '@/generation/neighbours';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey, takesText } from '@/kit/keys';
import { isUnderDialog } from '@/kit/overlays/overlayStack';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { currentProject, hasLeftProject } from '@/projects/open/openProject';
import type { OverlayProps } from '../../frame/records';
import { WorkbenchFrame } from '../../frame/WorkbenchFrame';
import { exportCollage, picturesOf } from '../exportCollage';
import { saveCollage } from '../saveCollage';
import { type CollageSession, startCollage } from '../session';
import { CollageToolbar } from './CollageToolbar';
import styles from './collage.module.css';
import { FreeBoard } from './FreeBoard';
import { GridBoard } from './GridBoard';
import { PictureList } from './PictureList';

const log = createLog('CollageEditor');
const title = '拼图';

function listenToKeys(session: CollageSession): () => void {
  function press(event: KeyboardEvent) {
    if (event.key !== 'Delete' && event.key !== 'Backspace') return;
    if (isUnderDialog() || isComposingKey(event) || takesText(event.target)) return;
    event.preventDefault();
    session.removeChosen();
  }
  const stopUndo = listenToUndoKeys(`[aria-label="${title}"]`, session);
  window.addEventListener('keydown', press);
  return () => {
    stopUndo();
    window.removeEventListener('keydown', press);
  };
}

function useCollage(request: WindowEvents['orvex_open_collage_editor'], onClose: () => void) {
  const [session, setSession] = useState<CollageSession>();
  const { nodeId, nodeIds = nodeId ? [nodeId] : [] } = request;
  const names = nodeIds.join('\n');
  const close = useEffectEvent(onClose);
  useEffect(() => {
    const ids = names.split('\n');
    let stop = () => {};
    let isLeft = false;
    void neighbours.drawPictures(ids).then(isDrawn => {
      if (isLeft) return;
      if (!isDrawn) return close();
      const started = startCollage(ids);
      stop = started.stop;
      setSession(started);
    });
    return () => {
      isLeft = true;
      stop();
    };
  }, [names]);
  return session;
}

function Editor({ session, onClose }: { session: CollageSession; onClose(): void }) {
  const { layout, collage } = useStore(session.state);
  const [isSaving, setSaving] = useState(false);
  // No shortcuts while the collage is being saved: the result wouldn't have these changes.
  useEffect(() => (isSaving ? undefined : listenToKeys(session)), [session, isSaving]);

  async function save() {
    setSaving(true);
    const projectId = currentProject()?.id;
    try {
      await session.whenWhole();
      const { collage, layout } = session.state.getState();
      const image = await exportCollage(collage, layout);
      if (!image || hasLeftProject(projectId, title)) return;
      if (!(await saveCollage(image, picturesOf(collage, layout)))) return;
      session.settle();
      onClose();
    } catch (error) {
      log.error('保存拼图失败', error);
      toast.failure('拼图保存失败', error);
    } finally {
      setSaving(false);
    }
  }

  return (
    <WorkbenchFrame
      title={title}
      icon={<LayoutDashboard size={15} />}
      subject={
        <SegmentedControl
          size="sm"
          aria-label="布局"
          value={layout}
          options={[
            { value: 'grid', label: '宫格', disabled: isSaving },
            { value: 'free', label: '自由', disabled: isSaving },
          ]}
          onChange={next => session.state.setState({ layout: next })}
        />
      }
      actions={
        <Button
          size="sm"
          loading={isSaving}
          disabled={picturesOf(collage, layout).length === 0}
          onClick={save}
        >
          插入画布
        </Button>
      }
      onClose={onClose}
    >
      <div className={styles.editor} inert={isSaving}>
        <PictureList session={session} />
        <div className={styles.work}>
          <CollageToolbar session={session} />
          {layout === 'grid' ? <GridBoard session={session} /> : <FreeBoard session={session} />}
        </div>
      </div>
    </WorkbenchFrame>
  );
}

/** The collage editor: combines pictures into one, in a grid or freely on a board. */
export function CollageEditor({ request, onClose }: OverlayProps<WindowEvents['orvex_open_collage_editor']>) {
  usePanelTracking('tool.collage');
  const session = useCollage(request, onClose);
  return session && <Editor session={session} onClose={onClose} />;
}
