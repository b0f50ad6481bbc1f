import { useState } from 'react';
import { TextModelPopover } from '@/generation/panels/TextModelPopover';
import { useTextModelChoice } from '@/generation/panels/textModelChoice';
import { toast } from '@/kit/dialogs/toast';
import { speechErrorText } from '../failure/describeSpeechFailure';

interface PolishTextButtonProps {
  /** Writes the polished text itself. Answers false when the text has changed meanwhile. */
  onPolish(modelId: string): Promise<boolean>;
  disabled?: boolean;
}

/** Lets a text model of the user's choice rewrite what stands on the page. */
export function PolishTextButton({ onPolish, disabled }: PolishTextButtonProps) {
  const choice = useTextModelChoice('speechPolish');
  const [isPolishing, setPolishing] = useState(false);
  async function polish() {
    if (!choice.modelId || isPolishing) return;
    setPolishing(true);
    try {
      if (await onPolish(choice.modelId)) toast.success('已润色');
      else toast.info('文本已修改，润色结果未写入');
    } catch (error) {
      toast.error(speechErrorText(error, 'polish'));
    } finally {
      setPolishing(false);
    }
  }
  return (
    <TextModelPopover
      {...choice}
      label={isPolishing ? '润色中…' : '文本润色'}
      modelLabel="润色模型"
      modelAriaLabel="润色模型"
      actionLabel="开始润色"
      priceModelId={choice.modelId}
      variant="ghost"
      busy={isPolishing}
      disabled={disabled}
      onRun={() => void polish()}
    />
  );
}
