import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { Slider } from '@/kit/controls/Slider';
import type { EditorSession } from '../editorSession';
import { ColorSwatches } from './ColorSwatches';
import styles from './editor.module.css';

export interface PaneProps {
  session: EditorSession;
}

export function Field({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className={`cx-stack ${styles.field}`}>
      <h3>{title}</h3>
      {children}
    </div>
  );
}

export const Hint = ({ children }: { children: ReactNode }) => <p className={styles.hint}>{children}</p>;

export function StrokeColor({ session, title = '描边颜色' }: PaneProps & { title?: string }) {
  const value = useStore(session.state, state => state.strokeColor);
  return (
    <Field title={title}>
      <ColorSwatches
        label={title}
        value={value}
        onChange={strokeColor => session.setStyle({ strokeColor })}
      />
    </Field>
  );
}

export function FillColor({ session }: PaneProps) {
  const value = useStore(session.state, state => state.fillColor);
  return (
    <Field title="填充颜色">
      <ColorSwatches label="填充颜色" value={value} onChange={fillColor => session.setStyle({ fillColor })} />
    </Field>
  );
}

export function StrokeWidth({ session }: PaneProps) {
  const value = useStore(session.state, state => state.strokeWidth);
  return (
    <Slider
      label="粗细"
      min={1}
      max={20}
      value={value}
      format={width => String(Number(width.toFixed(3)))}
      onChange={strokeWidth => session.setStyle({ strokeWidth }, false)}
      onCommit={strokeWidth => session.setStyle({ strokeWidth })}
    />
  );
}
