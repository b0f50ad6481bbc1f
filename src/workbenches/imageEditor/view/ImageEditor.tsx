import { Brush } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { getNodeDisplayName } from '@/canvas/model/nodeNames';
import { contentNode } from '@/canvas/view/results/besideSource';
import type { WindowEvents } from '@/common/windowEvents';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { useOneQuestion } from '@/kit/dialogs/useOneQuestion';
import { Spinner } from '@/kit/status/Loading';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import type { OverlayProps } from '../../frame/records';
import { WorkbenchFrame } from '../../frame/WorkbenchFrame';
import { checkResultName, handleSaveEditedImage } from '../editedImage';
import type { EditorSession } from '../editorSession';
import { EditorPropsPanel } from './EditorPropsPanel';
import { EditorStatusBar } from './EditorStatusBar';
import { EditorToolRail } from './EditorToolRail';
import { EditorTopBar, FileName } from './EditorTopBar';
import styles from './editor.module.css';
import { listenToEditorKeys } from './editorKeys';
import { ShortcutHelp } from './ShortcutHelp';
import { useEditorSession } from './useEditorSession';

function BusyCover({ session }: { session: EditorSession }) {
  const busy = useStore(session.state, state => state.busy);
  return (
    busy && (
      <div className={styles.busy} role="status">
        <Spinner size={20} />
        {busy}
      </div>
    )
  );
}

/** The editor for a single picture: drawing, cropping and turning. The result is a new picture. */
export function ImageEditor({ request, onClose }: OverlayProps<WindowEvents['orvex_open_image_editor']>) {
  const { nodeId, imageUrl, sourceName } = request;
  usePanelTracking('tool.image-editor');
  const stage = useRef<HTMLDivElement>(null);
  const sheet = useRef<HTMLDivElement>(null);
  const { session, hasFailed, retry } = useEditorSession({ stage, sheet }, nodeId, imageUrl);
  const source = contentNode(nodeId);
  const [fileName] = useState(() => sourceName || getNodeDisplayName(source?.data ?? {}) || '图片');
  const [ownName, setOwnName] = useState<string>();
  const [isHelpOpen, setHelpOpen] = useState(false);
  const [isSaving, setSaving] = useState(false);

  const askOnce = useOneQuestion();
  useEffect(() => {
    if (!session) return;
    // The dialog has focused the name field, where shortcuts would be text.
    stage.current?.focus();
    return listenToEditorKeys(session);
  }, [session]);

  async function mayDiscard(): Promise<boolean> {
    if (!session?.holdsUnkeptWork()) return true;
    const isSure = await askOnce(() =>
      confirmDialog({
        title: '放弃这次编辑？',
        message: '编辑后的图片还没有保存，关闭后会丢失。',
        confirmLabel: '放弃并关闭',
        cancelLabel: '继续编辑',
      }),
    );
    return isSure === true;
  }
  /** Renames the result, and answers the name for the field. */
  function rename(typed: string): string {
    const name = (source && typed !== fileName ? checkResultName(typed) : typed) ?? ownName;
    setOwnName(name === fileName ? undefined : name);
    return name ?? fileName;
  }
  function close() {
    session?.settle();
    onClose();
  }
  /** Closes the editor. Answers false when the user decides to stay. */
  async function leaveEditor(): Promise<boolean> {
    const isFree = await mayDiscard();
    if (isFree) close();
    return isFree;
  }
  const leave = useEffectEvent(leaveEditor);
  useEffect(() => {
    if (!session) return;
    return addLeaveGuard({
      save: session.captureDraft,
      leave: () => leave(),
      holdsUnsaved: session.holdsUnkeptWork,
    });
  }, [session]);

  async function save() {
    setSaving(true);
    const names = { fileName: ownName ?? fileName, ownName };
    if (await session?.exportImage(image => handleSaveEditedImage(image, names, request))) close();
    setSaving(false);
  }

  return (
    <WorkbenchFrame
      title="图片编辑器"
      icon={<Brush size={15} />}
      subject={<FileName name={ownName ?? fileName} onCommit={rename} session={session} />}
      actions={
        session && (
          <EditorTopBar
            session={session}
            isSaving={isSaving}
            onHelp={() => setHelpOpen(true)}
            onSave={save}
          />
        )
      }
      closeHint="关闭 Esc"
      onClose={() => void leaveEditor()}
      loading={session ? undefined : '正在打开图片…'}
      failure={
        hasFailed
          ? { title: '图片无法打开', hint: '它可能已被移动或删除，也可能暂时无法读取', onRetry: retry }
          : undefined
      }
    >
      <div className={styles.editor}>
        {session && <EditorToolRail session={session} />}
        <div className={styles.stage}>
          <div ref={sheet} className={styles.sheet} />
          <div ref={stage} tabIndex={-1} className={styles.canvas} />
          {session && <BusyCover session={session} />}
        </div>
        {session && <EditorPropsPanel session={session} />}
      </div>
      {session && <EditorStatusBar session={session} stage={stage} />}
      <ShortcutHelp show={isHelpOpen} onClose={() => setHelpOpen(false)} />
    </WorkbenchFrame>
  );
}
