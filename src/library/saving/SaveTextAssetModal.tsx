import { useState } from 'react';
import { Chip } from '@/kit/controls/Chip';
import { Field } from '@/kit/controls/Field';
import { textAssetPinyinPrefix } from '@/storage/library/pinyinInitials';
import form from '../form.module.css';
import { textCategories } from './categories';
import { SaveDialog, type SaveDialogOptions } from './SaveDialog';
import styles from './saving.module.css';

export interface SaveTextAssetModalProps extends SaveDialogOptions {
  isOpen: boolean;
  initialPrompt?: string;
  onConfirm(name: string, category: string, pinyinPrefix: string): unknown;
}

const previewLength = 150;

function Preview({ text }: { text: string }) {
  const letters = [...text];
  const isCut = letters.length > previewLength;
  return (
    <Field label="文本预览" isGroup>
      <p className={styles.excerpt}>{isCut ? `${letters.slice(0, previewLength).join('')}...` : text}</p>
      {isCut && <span className={form.note}>共 {letters.length} 个字符</span>}
    </Field>
  );
}

export function SaveTextAssetModal({
  isOpen,
  initialPrompt,
  onConfirm,
  ...options
}: SaveTextAssetModalProps) {
  const [category, setCategory] = useState('提示词');
  if (!isOpen) return null;
  return (
    <SaveDialog
      {...options}
      title="保存文本到资产库"
      maxNameLength={50}
      materialDescription="存一份提示词正文，可在对话中 @ 引用"
      firstRecipeCategory="其他"
      preview={initialPrompt && <Preview text={initialPrompt} />}
      pinyinPrefixOf={textAssetPinyinPrefix}
      onSaveMaterial={(name, pinyinPrefix) => onConfirm(name, category, pinyinPrefix)}
    >
      <Field label="资产分类" isGroup>
        <div className={form.chips}>
          {textCategories.map(name => (
            <Chip key={name} selected={name === category} onSelect={() => setCategory(name)}>
              {name}
            </Chip>
          ))}
        </div>
      </Field>
    </SaveDialog>
  );
}
