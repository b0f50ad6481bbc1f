import { Banner } from '@/kit/status/Banner';
import styles from './login.module.css';

/** Why a login failed and what to do next; the account service's texts have a line for each. */
export function ErrorBox({ text }: { text: string }) {
  if (!text) return null;
  const [reason, ...advice] = text.replace(/^❌\s*/, '').split(/\n+/);
  return (
    <Banner variant="err" className={styles.error}>
      <strong>{reason}</strong>
      {advice.map(line => (
        <p className="cx-second" key={line}>
          {line}
        </p>
      ))}
    </Banner>
  );
}
