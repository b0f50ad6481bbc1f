import { useState } from 'react';
import { TextModelPopover } from '@/generation/panels/TextModelPopover';
import { useTextModelChoice } from '@/generation/panels/textModelChoice';
import { readableFailure } from '../readableFailure';
import styles from './texts.module.css';

export interface TextPolishControlProps {
  disabled?: boolean;
  onPolish(modelId: string): Promise<void>;
}

/** Has a text model polish what the user wrote. Shows nothing where there is no such model. */
export function TextPolishControl({ disabled = false, onPolish }: TextPolishControlProps) {
  const { modelId, options, onModelChange } = useTextModelChoice('avatarPolish');
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  if (!modelId) return null;

  async function run(model: string) {
    if (isBusy || disabled) return;
    setError('');
    setBusy(true);
    try {
      await onPolish(model);
    } catch (failure) {
      setError(`润色失败，请重试（${readableFailure(failure)}）`);
    } finally {
      setBusy(false);
    }
  }

  return (
    <span className={styles.polish}>
      <TextModelPopover
        label="AI 润色"
        modelLabel="润色模型"
        actionLabel="开始润色"
        modelAriaLabel="润色用的文本模型"
        priceModelId={modelId}
        busy={isBusy}
        onRun={() => void run(modelId)}
        onModelChange={model => {
          setError('');
          onModelChange(model);
        }}
        modelId={modelId}
        options={options}
        disabled={disabled}
      />
      {error && (
        <span role="alert" className={styles.error}>
          {error}
        </span>
      )}
    </span>
  );
}
