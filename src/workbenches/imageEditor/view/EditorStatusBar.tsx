import { type RefObject, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { EditorSession } from '../editorSession';
import { toolNames } from './EditorToolRail';
import styles from './editor.module.css';

interface EditorStatusBarProps {
  session: EditorSession;
  stage: RefObject<HTMLElement | null>;
}

export function EditorStatusBar({ session, stage }: EditorStatusBarProps) {
  const { sourceSize, exportSize, zoom, step, steps, tool } = useStore(session.state);
  const pointer = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const element = stage.current;
    function follow(event: PointerEvent) {
      const at = event.type === 'pointerleave' ? undefined : session.pointerAt(event);
      if (pointer.current) pointer.current.textContent = at ? `${at.x}, ${at.y}` : '—';
    }
    element?.addEventListener('pointermove', follow);
    element?.addEventListener('pointerleave', follow);
    return () => {
      element?.removeEventListener('pointermove', follow);
      element?.removeEventListener('pointerleave', follow);
    };
  }, [session, stage]);
  return (
    <footer className={styles.status}>
      <span>
        源图 {sourceSize.width}×{sourceSize.height}
      </span>
      {exportSize && (
        <span>
          导出 {exportSize.width}×{exportSize.height}
        </span>
      )}
      <span>显示 {Math.round(zoom * 100)}%</span>
      <span>
        指针 <span ref={pointer}>—</span>
      </span>
      <i />
      <span>
        历史 {step + 1}/{steps}
      </span>
      <span>工具 {toolNames[tool]}</span>
    </footer>
  );
}
