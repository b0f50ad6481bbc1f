/*
 * Small parts shared by the record tabs: a text filter, a refresh button and a failure banner. The
 * latter two take their props from what a tab's loader returns, so a tab can spread that result
 * into the button.
 */
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { Banner } from '@/kit/status/Banner';
import styles from './records.module.css';

/** A filter whose text counts once the user presses Enter or leaves the field. */
export function FilterField({
  label,
  applied,
  onApply,
}: {
  label: string;
  applied: string;
  onApply(text: string): void;
}) {
  // The draft starts from the applied text and then lives on its own, so typing alone triggers no
  // load.
  const [text, setText] = useState(applied);
  // The comparison keeps one entry from being applied twice: after Enter the parent holds the new
  // text, so leaving the field finds nothing changed. Spaces at the ends don't count as a change.
  const apply = () => text.trim() !== applied && onApply(text.trim());
  return (
    <TextField
      value={text}
      onChange={setText}
      onBlur={apply}
      onKeyDown={event => event.key === 'Enter' && !isComposingKey(event) && apply()}
      placeholder={label}
      aria-label={label}
      className={styles.filter}
    />
  );
}

export function RefreshButton({ loading, reload }: { loading: boolean; reload(): void }) {
  return (
    <Button
      size="sm"
      variant="ghost"
      className={styles.refresh}
      iconLeft={<RefreshCw />}
      loading={loading}
      onClick={reload}
    >
      刷新
    </Button>
  );
}

export function LoadFailure({ error }: { error: unknown }) {
  // Only undefined means that there is no failure; any other value, even null, brings up the
  // banner.
  return error !== undefined && <Banner variant="err">{errorMessage(error, '请求失败')}</Banner>;
}
