/*
 * Draws the camera's option panel: one select per entry of cameraFields, a summary of what is
 * chosen and a footer. The panel keeps no choice of its own. The values come in through
 * cameraSettings, and a select hands a whole new settings object to onChange, so what is drawn
 * next depends on the host passing it back. Options and summary are worked out anew from the props
 * at each render.
 */
import { Camera } from 'lucide-react';
import type { CameraSettings, PromptOption } from '@/generation/prompt/records';
import { hasCameraSettings } from '@/generation/prompt/stylePrompt';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { Select, type SelectOption } from '@/kit/overlays/Select';
import { OptionPanel } from '../panels/OptionPanel';
import panel from '../panels/panel.module.css';
import type { PanelControl } from '../panels/useConsolePanels';
import { noChoices } from '../records';
import styles from './camera.module.css';
import { cameraFields } from './cameraOptions';

interface CameraSettingsPanelProps {
  control: PanelControl;
  cameraSettings: CameraSettings;
  onChange(cameraSettings: CameraSettings): void;
}

/** A reused recipe may bring an id that the list lacks. It enters the prompt, so it is shown. */
function selectOptionsOf(options: readonly PromptOption[], chosen: string): SelectOption[] {
  // The empty id leads the list, so a field without a choice matches a listed entry and is not
  // appended below as an unknown one.
  const listed = [{ id: '', name: '不指定' }, ...options].map(({ id, name }) => ({ value: id, label: name }));
  // An id such as 'my-lens' that no row has gets one extra entry, labelled with the id itself
  // because no name is known for it.
  return listed.some(({ value }) => value === chosen)
    ? listed
    : [...listed, { value: chosen, label: chosen }];
}

function cameraLine(settings: CameraSettings): string {
  // A field whose id is empty or unknown finds no description, and the empty array makes flatMap
  // drop it. With only camera 'phone' and focalLength '50mm' set, the result has two lines, the
  // camera's first.
  const lines = cameraFields.flatMap(({ field, label, options }) => {
    const description = options.find(({ id }) => id === settings[field])?.description;
    return description ? `${label}：${description}` : [];
  });
  return lines.join('\n');
}

export function CameraSettingsPanel({ control, cameraSettings, onChange }: CameraSettingsPanelProps) {
  const description = cameraLine(cameraSettings);
  // A select's change leaves through onChange at once, so the footer's 保存 has nothing to hand on
  // and just closes the panel. 清空 replaces all fields together with those of noChoices.
  return (
    <OptionPanel
      persistent
      control={control}
      icon={Camera}
      buttonText="相机"
      title="相机设置"
      isOn={hasCameraSettings(cameraSettings)}
      width={540}
    >
      <div className={panel.body}>
        <div className={styles.selects}>
          {cameraFields.map(({ field, label, options }) => (
            <Field key={field} label={label}>
              <Select
                placement="top"
                value={cameraSettings[field]}
                options={selectOptionsOf(options, cameraSettings[field])}
                onChange={id => onChange({ ...cameraSettings, [field]: id })}
              />
            </Field>
          ))}
        </div>
        {description && <p className={`${panel.summary} ${styles.description}`}>{description}</p>}
      </div>
      <footer className={panel.footer}>
        <Button size="sm" variant="ghost" onClick={() => onChange(noChoices.cameraSettings)}>
          清空
        </Button>
        <Button size="sm" variant="primary" onClick={control.onClose}>
          保存
        </Button>
      </footer>
    </OptionPanel>
  );
}
