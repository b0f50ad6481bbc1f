import { Slider } from '@/kit/controls/Slider';
import { mjParamRanges } from '@/models/image/midjourney/params';
import { Heading, ParamsPanel, SwitchRow } from '../controls/fields';
import styles from '../controls/fields.module.css';
import { NumberInput } from '../controls/NumberInput';
import { RatioPicker } from '../controls/RatioPicker';
import { SegmentedPicker } from '../controls/SegmentedPicker';
import type { ConfigProps, ParamsProps } from '../records';
import { customSizeRange, imageChoices, mjFields, parseCustomSide } from './imageChoices';

/** The most sizes that fit side by side. */
const sizesInARow = 5;

function MjSlider({ name, config, setConfig }: ConfigProps & { name: keyof typeof mjFields }) {
  const field = mjFields[name];
  const { label, min, max } = mjParamRanges[name];
  return (
    <Slider
      label={label}
      min={min}
      max={max}
      step={1}
      help={`范围 ${min}–${max}`}
      value={config[field]}
      onChange={value => setConfig({ [field]: value })}
    />
  );
}

function CustomSizeInput({
  onCommit,
  ...input
}: {
  value: number;
  'aria-label': string;
  onCommit(pixels: number): void;
}) {
  return (
    <NumberInput
      {...input}
      {...customSizeRange}
      step={8}
      onCommit={text => onCommit(parseCustomSide(text))}
    />
  );
}

function CustomSize({ config, setConfig }: ConfigProps) {
  return (
    <>
      <SwitchRow
        label="自定义输出尺寸"
        checked={config.enableCustomSize}
        onChange={enableCustomSize => setConfig({ enableCustomSize })}
      />
      {config.enableCustomSize && (
        <div className={styles.columns}>
          宽
          <CustomSizeInput
            aria-label="宽"
            value={config.customWidth}
            onCommit={customWidth => setConfig({ customWidth })}
          />
          × 高
          <CustomSizeInput
            aria-label="高"
            value={config.customHeight}
            onCommit={customHeight => setConfig({ customHeight })}
          />
          {customSizeRange.min}–{customSizeRange.max}
        </div>
      )}
    </>
  );
}

export function ImageParamsPopover({ ctx, ...settings }: ParamsProps) {
  const { config, setConfig } = settings;
  const { qualityLabel, qualities, sizes, ratios } = imageChoices(ctx);
  const { supportsHd, supportedMjParams = [], supportsLoraStrength, ...model } = ctx.model.config;
  const isRatioAutomatic = model.sizeDisplayFormat === 'quality-ratio' && config.imageSize === 'auto';
  return (
    <ParamsPanel>
      {qualities.length > 0 && (
        <SegmentedPicker
          label={qualityLabel}
          value={config.quality}
          options={qualities}
          onChange={quality => setConfig({ quality })}
        />
      )}
      {sizes.length > 0 && (
        <SegmentedPicker
          label="清晰度"
          value={config.imageSize}
          options={sizes}
          disabled={sizes.length === 1}
          scroll={sizes.length > sizesInARow}
          onChange={imageSize => setConfig({ imageSize })}
        />
      )}
      {supportsHd && (
        <SwitchRow
          label="原生 2K 直出"
          checked={config.enable2k}
          onChange={enable2k => setConfig({ enable2k })}
        />
      )}
      {ratios.length > 0 && (
        <RatioPicker
          {...settings}
          ratios={ratios}
          disabled={isRatioAutomatic}
          title={isRatioAutomatic ? '分辨率为「自动」时比例由系统自动决定，选具体分辨率后可调' : undefined}
        />
      )}
      {(supportedMjParams.length > 0 || supportsLoraStrength) && <Heading>高级参数</Heading>}
      {supportedMjParams.map(name => (
        <MjSlider key={name} name={name} {...settings} />
      ))}
      {supportsLoraStrength && (
        <Slider
          label="LoRA 强度"
          help="范围 −100–100"
          min={-100}
          max={100}
          step={1}
          value={config.loraStrength}
          onChange={loraStrength => setConfig({ loraStrength })}
        />
      )}
      {model.supportsCustomDimensions && <CustomSize {...settings} />}
    </ParamsPanel>
  );
}
