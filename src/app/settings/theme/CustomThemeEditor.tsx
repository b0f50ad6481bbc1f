/*
 * Edits a custom theme in a modal: its name, its colors by group and its font. There is no draft:
 * each change is written to the theme at once and comes back through the `theme` prop. Closing
 * therefore neither saves nor discards anything, and the way back is to reset to the source theme.
 */
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { Select } from '@/kit/overlays/Select';
import { parseCssColor, withAlpha } from '@/kit/theme/cssColor';
import { themeFonts } from '@/kit/theme/fonts';
import { setCustomThemeToken } from '@/kit/theme/themeStore';
import type { CustomTheme } from '@/kit/theme/themeTokens';
import { Note, Section } from '../pieces';
import shared from '../settings.module.css';
import { askToDeleteTheme, changeCustomTheme, looksOf, sourceOf } from './customThemes';
import styles from './theme.module.css';

/**
 * The sections and rows of the editor are drawn from this table in its order, so a token listed
 * here gets a row without further code.
 */
const tokenGroups = {
  强调色: { '--brand': '主色', '--brand-strong': '主色悬停', '--rec': '提醒' },
  背景: { '--bg-app': '窗口', '--surface-0': '输入框', '--surface-1': '面板', '--surface-2': '菜单' },
  文字与线条: { '--text-1': '正文', '--text-2': '次要文字', '--text-3': '提示文字', '--border': '边框' },
};

const fontOptions = themeFonts.map(({ key, label }) => ({ value: key, label }));

export function CustomThemeEditor({ theme, onClose }: { theme: CustomTheme; onClose(): void }) {
  // The font is kept twice: as the key that the select shows and as the family in the
  // --font-display token. Both have to change together, or the select would name another font than
  // the token holds. A key without an entry empties the token.
  function chooseFont(font: string) {
    changeCustomTheme(theme.id, { font });
    setCustomThemeToken(theme.id, '--font-display', themeFonts.find(({ key }) => key === font)?.family ?? '');
  }
  function reset() {
    changeCustomTheme(theme.id, looksOf(theme.baseId));
    toast.success('已重置到来源主题');
  }
  // Deleting needs no call of onClose: the theme page looks up the edited theme by its id and
  // stops rendering the editor once the theme is gone.
  const footer = (
    <>
      <Button variant="danger" onClick={() => askToDeleteTheme(theme, '此操作不可撤销。')}>
        删除主题
      </Button>
      <Button variant="secondary" className={shared.end} onClick={reset}>
        重置到来源
      </Button>
      <Button onClick={onClose}>完成</Button>
    </>
  );
  return (
    <Modal open sub title="编辑自定义主题" width={520} onClose={onClose} footer={footer}>
      <div className={shared.page}>
        <Section title="名称">
          <TextField
            aria-label="名称"
            value={theme.name}
            onChange={name => changeCustomTheme(theme.id, { name })}
          />
          <Note>{sourceOf(theme)}</Note>
        </Section>
        {Object.entries(tokenGroups).map(([title, tokens]) => (
          <Section key={title} title={title}>
            <div className={styles.tokens}>
              {Object.entries(tokens).map(([token, label]) => (
                <TokenRow
                  key={token}
                  label={label}
                  value={theme.tokens[token] ?? ''}
                  onChange={value => setCustomThemeToken(theme.id, token, value)}
                />
              ))}
            </div>
          </Section>
        ))}
        <Section title="字体">
          <Select aria-label="字体" options={fontOptions} value={theme.font} onChange={chooseFont} />
        </Section>
      </div>
    </Modal>
  );
}

/**
 * Two inputs edit the same value. The text field passes on whatever is typed, while the color
 * input works with the hex part alone.
 */
function TokenRow({
  label,
  value,
  onChange,
}: {
  label: string;
  value: string;
  onChange(value: string): void;
}) {
  const { hex, alpha } = parseCssColor(value);
  // The color input has no transparency, so the alpha of the present value is put back: a new
  // color picked over one with alpha 0.5 keeps the 0.5. An opaque value is stored as plain hex in
  // lower case.
  const pick = (picked: string) => onChange(alpha >= 1 ? picked.toLowerCase() : withAlpha(picked, alpha));
  return (
    <div className={styles.token}>
      <input
        type="color"
        aria-label={`${label}取色`}
        value={hex}
        onChange={({ target }) => pick(target.value)}
      />
      {label}
      <TextField className={shared.mono} aria-label={label} value={value} onChange={onChange} />
    </div>
  );
}
