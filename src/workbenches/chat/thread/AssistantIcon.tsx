import { Bot } from 'lucide-react';
import styles from './assistantIcon.module.css';

/**
 * The longest text that can be an icon. Some emoji consist of several characters, but none is as long as an address.
 */
const longestSign = 12;

/**
 * Shows an assistant's icon. Pictures from the web aren't loaded: that would tell their server that the chat was
 * opened.
 */
export function AssistantIcon({ icon }: { icon: string }) {
  if (icon.startsWith('data:image/')) return <img className={styles.icon} src={icon} alt="" />;
  const sign = icon.trim();
  return (
    <span className={styles.icon} aria-hidden>
      {sign && sign.length <= longestSign ? sign : <Bot />}
    </span>
  );
}
