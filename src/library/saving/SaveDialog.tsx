/*
 * Provides the common frame of the save dialogs: a name, an optional choice between material and
 * recipe, a place, and the confirmation. A recipe's place is held here, while the material's place
 * belongs to the caller, whose picker comes in as `children`. Confirming sends the trimmed name
 * and its pinyin prefix to one of two callbacks and waits for it. The dialog stays open until its
 * owner takes it away.
 */
import { BookmarkPlus, Check } from 'lucide-react';
import { type ReactNode, type SyntheticEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';
import form from '../form.module.css';
import { RECIPE_CATEGORIES } from '../recipes/records';
import frame from '../window/window.module.css';
import type { RecipeOption, SaveChoice, SaveMode, SaveTarget } from './records';
import { SaveTargetPicker } from './SaveTargetPicker';
import styles from './saving.module.css';

interface SaveModeCardsProps {
  mode: SaveMode;
  materialDescription: string;
  recipeBadge?: string;
  onChange(mode: SaveMode): void;
}

export function SaveModeCards({ mode, materialDescription, recipeBadge, onChange }: SaveModeCardsProps) {
  // Builds both cards, so that they differ only in their texts and in the badge, which just the
  // recipe card can get.
  const card = (cardMode: SaveMode, name: string, description: string, badge?: string) => (
    <button
      type="button"
      className={styles.mode}
      aria-pressed={mode === cardMode}
      onClick={() => onChange(cardMode)}
    >
      <strong>
        {name}
        {mode === cardMode && <Check size={14} />}
        {badge && <small>{badge}</small>}
      </strong>
      {description}
    </button>
  );
  return (
    <div className={form.pair}>
      {card('material', '素材', materialDescription)}
      {card('recipe', '资产配方', '保存提示词与入参，后续可一键复用生成', recipeBadge)}
    </div>
  );
}

/** What the callers of both dialogs give. */
export interface SaveDialogOptions {
  initialName?: string;
  recipe?: RecipeOption;
  /** The choice for the item before, with which this one begins. */
  last?: SaveChoice;
  /** How many items are asked for after this one. */
  following?: number;
  sub?: boolean;
  zIndex?: number;
  onClose(): void;
}

interface SaveDialogProps extends SaveDialogOptions {
  title: string;
  maxNameLength: number;
  materialDescription: string;
  firstRecipeCategory: string;
  preview: ReactNode;
  /** Asks where the material goes. */
  children: ReactNode;
  pinyinPrefixOf(name: string): string;
  onSaveMaterial(name: string, pinyinPrefix: string): unknown;
}

/** Asks for a name and a place. It never closes itself, and leaves failures to whoever saves. */
export function SaveDialog({
  recipe,
  last,
  following = 0,
  initialName = '',
  onClose,
  ...dialog
}: SaveDialogProps) {
  // `initialName` is only the starting value. As long as the text still equals it, focusing the
  // field selects everything, so typing replaces the suggestion; after an edit the text is left
  // alone.
  const [text, setText] = useState(initialName);
  // With a recipe option, the last choice goes before the recipe's default mode. Without one the
  // left side is undefined and the mode is `material`, even if the item before was saved as a
  // recipe.
  const [mode, setMode] = useState((recipe && (last?.mode ?? recipe.defaultMode)) ?? 'material');
  // Kept apart from the material's place, so switching between the cards loses neither. A last
  // choice made for material is not taken over, as its target may name a folder of another store.
  const [target, setTarget] = useState<SaveTarget>(
    last?.mode === 'recipe' ? last.target : { kind: 'category', id: dialog.firstRecipeCategory },
  );
  // While this is true, neither the modal's own closing nor the cancel button gets through to
  // `onClose`, so the dialog is not dismissed in the middle of a save.
  const [isSaving, setSaving] = useState(false);
  const name = text.trim();
  // Both the picker shown and the callback used on confirming depend on this one value, so they
  // cannot disagree.
  const chosenRecipe = mode === 'recipe' ? recipe : undefined;

  async function confirm(event: SyntheticEvent) {
    event.preventDefault();
    // Enter in the name field gets here without passing the button, so a blank name and a save
    // already running have to be stopped here as well.
    if (!name || isSaving) return;
    // Made from the trimmed name, the same one that is saved: " abc " goes on as "abc" in both.
    const pinyinPrefix = dialog.pinyinPrefixOf(name);
    setSaving(true);
    // Waiting keeps the button in its loading state until the callback is done. After a failure
    // the `finally` frees the dialog again with name and place as they were, ready for another
    // try.
    try {
      if (chosenRecipe) await chosenRecipe.onConfirm({ name, pinyinPrefix, target });
      else await dialog.onSaveMaterial(name, pinyinPrefix);
    } finally {
      setSaving(false);
    }
  }

  return (
    <Modal
      open
      sub={dialog.sub}
      zIndex={dialog.zIndex}
      width={recipe ? 480 : 448}
      initialFocus="input[name=name]"
      classNames={{ title: frame.title }}
      onClose={() => isSaving || onClose()}
      title={
        <>
          <BookmarkPlus size={18} />
          {dialog.title}
          {following > 0 && <span className="cx-fine">之后还有 {following} 个</span>}
        </>
      }
      footer={
        <>
          <Button variant="secondary" disabled={isSaving} onClick={onClose}>
            取消
          </Button>
          <Button variant="primary" disabled={!name} loading={isSaving} onClick={confirm}>
            确认保存
          </Button>
        </>
      }
    >
      <div className={form.form}>
        {recipe && (
          <SaveModeCards mode={mode} materialDescription={dialog.materialDescription} onChange={setMode} />
        )}
        {dialog.preview}
        <Field label="资产名称">
          <TextField
            name="name"
            placeholder="输入资产名称..."
            maxLength={dialog.maxNameLength}
            value={text}
            onChange={setText}
            onFocus={({ target }) => text === initialName && target.select()}
            onKeyDown={event => event.key === 'Enter' && !isComposingKey(event) && confirm(event)}
          />
        </Field>
        {chosenRecipe ? (
          <SaveTargetPicker
            key="recipe"
            categories={RECIPE_CATEGORIES}
            folderStore={chosenRecipe.folderStore}
            target={target}
            onChange={setTarget}
          />
        ) : (
          dialog.children
        )}
      </div>
    </Modal>
  );
}
