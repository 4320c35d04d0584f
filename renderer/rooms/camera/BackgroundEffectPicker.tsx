import { Check, WandSparkles } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames, IconButton, MenuPanel } from '../../core/ui';
import { theThumbnailUrl } from './backgroundAssets';
import {
  BACKGROUND_PICTURES,
  type BackgroundEffect,
  PLAIN_EFFECTS,
  pictureOf,
  showing,
} from './backgroundEffects';
import type { VideoEffects } from './useVideoEffects';
import './BackgroundEffectPicker.css';

interface BackgroundEffectPickerProps {
  state: VideoEffects;
  /** As high as the buttons in a call's row, or as those in a meeting's bar. */
  size?: 'large' | 'small';
  className?: string;
}

/** The button that chooses what stands behind the person. Absent where this computer can't do it. */
export function BackgroundEffectPicker(props: BackgroundEffectPickerProps) {
  const { state, size = 'large', className } = props;
  const { effect, working } = state;
  const { t } = useTranslation();
  const [anchor, setAnchor] = useState<Element | null>(null);
  const labelOf = (of: BackgroundEffect) =>
    t(`call.backgroundBlur.${pictureOf(of) ?? (of as (typeof PLAIN_EFFECTS)[number])}`);
  if (!state.available) return null;

  const itemFor = (choice: BackgroundEffect, look: string, children: ReactNode) => (
    <button
      key={choice}
      type="button"
      role="menuitemradio"
      aria-checked={choice === effect}
      aria-label={labelOf(choice)}
      title={look === 'background-picture' ? labelOf(choice) : undefined}
      tabIndex={-1}
      disabled={working}
      className={look}
      onClick={() => {
        setAnchor(null);
        state.choose(choice);
      }}
    >
      {children}
      {choice === effect && <Check size={16} className="background-check" />}
    </button>
  );

  return (
    <>
      <IconButton
        label={
          working
            ? t('call.backgroundBlur.working')
            : t('call.backgroundBlur.choose', { level: labelOf(effect) })
        }
        size={size === 'large' ? 'icon-xl' : 'icon'}
        className={classNames('background-button', `background-${size}`, className)}
        data-effect={effect === 'none' || effect === 'strong' ? effect : 'on'}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        isLoading={working}
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget)}
      >
        <WandSparkles size={size === 'large' ? 24 : 20} />
      </IconButton>
      {anchor && (
        <MenuPanel
          label={t('call.backgroundBlur.title')}
          className="background-menu"
          anchor={anchor}
          onClose={() => setAnchor(null)}
        >
          <h3 className="background-title">{t('call.backgroundBlur.title')}</h3>
          {PLAIN_EFFECTS.map((plain) =>
            itemFor(plain, 'menu-entry', <span>{labelOf(plain)}</span>),
          )}
          <h3 className="background-title">{t('call.backgroundBlur.images')}</h3>
          <div className="background-pictures">
            {BACKGROUND_PICTURES.map((picture) =>
              itemFor(
                showing(picture),
                'background-picture',
                <img src={theThumbnailUrl(picture)} alt="" draggable={false} />,
              ),
            )}
          </div>
        </MenuPanel>
      )}
    </>
  );
}
