import { CircleAlert } from 'lucide-react';
import styles from './login.module.css';

/** Why a login failed and what to do next; the service's texts have lines of their own. */
export function ErrorBox({ text }: { text: string }) {
  if (!text) return null;
  const [reason, ...advice] = text.replace(/^❌\s*/, '').split(/\n+/);
  return (
    <div role="alert" className={styles.error}>
      <CircleAlert size={16} aria-hidden />
      <p>
        <strong>{reason}</strong>
        {advice.map(line => (
          <span key={line}>{line}</span>
        ))}
      </p>
    </div>
  );
}
