/*
 * Lays out the settings of an image model and shows a control only where the model offers
 * something to set. `imageChoices` supplies the qualities, sizes and ratios, while the remaining
 * controls depend on the model's config. Most controls are tied to one config field through
 * `bindField`. The ratio picker gets the whole config and its setter instead, and the custom sides
 * are parsed before they are stored.
 */
import { Slider } from '@/kit/controls/Slider';
import { mjParamRanges } from '@/models/image/midjourney/params';
import { bindField } from '../controls/bindField';
import { Heading, ParamsPanel, SwitchRow } from '../controls/fields';
import styles from '../controls/fields.module.css';
import { NumberInput } from '../controls/NumberInput';
import { RatioPicker } from '../controls/RatioPicker';
import { SegmentedPicker } from '../controls/SegmentedPicker';
import type { ConfigProps, ParamsProps } from '../records';
import { customSizeRange, imageChoices, mjFields, parseCustomSide } from './imageChoices';

/** The most sizes that fit side by side. */
const sizesInARow = 5;

function CustomSize(settings: ConfigProps) {
  const { config, setConfig } = settings;
  // The typed text is parsed on commit, which keeps the stored side in range: 100 becomes 512, and
  // text without a leading number becomes 1024.
  const side = (label: string, field: 'customWidth' | 'customHeight') => (
    <NumberInput
      {...customSizeRange}
      aria-label={label}
      step={8}
      value={config[field]}
      onCommit={text => setConfig({ [field]: parseCustomSide(text) })}
    />
  );
  return (
    <>
      <SwitchRow label="自定义输出尺寸" {...bindField(settings)('enableCustomSize')} />
      {config.enableCustomSize && (
        <div className={styles.columns}>
          宽{side('宽', 'customWidth')}× 高{side('高', 'customHeight')}
          {customSizeRange.min}–{customSizeRange.max}
        </div>
      )}
    </>
  );
}

export function ImageParamsPopover({ ctx, ...settings }: ParamsProps) {
  const { config } = settings;
  const field = bindField(settings);
  // An empty list hides its picker. A single size is still shown, but disabled, since there is
  // nothing to choose; six or more sizes make the picker scroll.
  const { qualityLabel, qualities, sizes, ratios } = imageChoices(ctx);
  const { supportsHd, supportedMjParams = [], supportsLoraStrength, ...model } = ctx.model.config;
  // For models shown by quality and ratio, the size `auto` leaves the ratio open as well. The
  // ratio picker then stays visible but disabled, with a title that tells the user to pick a
  // definite size first.
  const isRatioAutomatic = model.sizeDisplayFormat === 'quality-ratio' && config.imageSize === 'auto';
  return (
    <ParamsPanel>
      {qualities.length > 0 && (
        <SegmentedPicker label={qualityLabel} options={qualities} {...field('quality')} />
      )}
      {sizes.length > 0 && (
        <SegmentedPicker
          label="清晰度"
          options={sizes}
          disabled={sizes.length === 1}
          scroll={sizes.length > sizesInARow}
          {...field('imageSize')}
        />
      )}
      {supportsHd && <SwitchRow label="原生 2K 直出" {...field('enable2k')} />}
      {ratios.length > 0 && (
        <RatioPicker
          {...settings}
          ratios={ratios}
          disabled={isRatioAutomatic}
          title={isRatioAutomatic ? '分辨率为「自动」时比例由系统自动决定，选具体分辨率后可调' : undefined}
        />
      )}
      {(supportedMjParams.length > 0 || supportsLoraStrength) && <Heading>高级参数</Heading>}
      {supportedMjParams.map(name => {
        // The name is looked up in two tables, here for the label and bounds and in `mjFields` for
        // the config field, so a new parameter needs an entry in both.
        const { label, min, max } = mjParamRanges[name];
        const range = { min, max, step: 1, help: `范围 ${min}–${max}` };
        return <Slider key={name} label={label} {...range} {...field(mjFields[name])} />;
      })}
      {supportsLoraStrength && (
        <Slider
          label="LoRA 强度"
          help="范围 −100–100"
          min={-100}
          max={100}
          step={1}
          {...field('loraStrength')}
        />
      )}
      {model.supportsCustomDimensions && <CustomSize {...settings} />}
    </ParamsPanel>
  );
}
