import { Bot } from 'lucide-react';
import styles from './assistantIcon.module.css';

/** Some signs are several characters together, and none is as long as an address. */
const longestSign = 12;

/** A picture is drawn only when the icon holds it: an address could tell somebody that the chat was opened. */
export function AssistantIcon({ icon }: { icon: string }) {
  if (icon.startsWith('data:image/')) return <img className={styles.icon} src={icon} alt="" />;
  const sign = icon.trim();
  return (
    <span className={styles.icon} aria-hidden>
      {sign && sign.length <= longestSign ? sign : <Bot />}
    </span>
  );
}
