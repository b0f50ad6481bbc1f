import { useEffect, useState } from 'react';
import { onWindowEvent } from '@/common/windowEvents';
import '../events';
import styles from './script.module.css';

/** A script that the user may want to take. It lies over the editor's own, which isn't touched. */
export function ScriptPreview() {
  const [text, setText] = useState<string | null>(null);
  useEffect(() => onWindowEvent('tts-preview-script', detail => setText(detail.text)), []);
  return text !== null && <div className={styles.preview}>{text}</div>;
}
