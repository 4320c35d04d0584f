import { ZoomIn, ZoomOut } from 'lucide-react';
import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../core/log';
import { Button, Dialog, Spinner, showAlert, useTouchedValue, wheelSteps } from '../../core/ui';
import { type Size, toJpeg } from '../toJpeg';
import {
  CROP_VIEWPORT_PX,
  clampFraming,
  type Framing,
  framedSquare,
  maxScale,
  minScale,
  type Point,
} from './cropGeometry';
import './RecorteDeAvatar.css';

/** The side of the square that comes out. */
const CROP_OUTPUT_PX = 512;
const JPEG_QUALITY = 0.9;
const WHEEL_ZOOM_FACTOR = 1.08;
const KEY_STEP_PX = 10;

const ARROWS: Record<string, Point> = {
  ArrowLeft: { x: -KEY_STEP_PX, y: 0 },
  ArrowRight: { x: KEY_STEP_PX, y: 0 },
  ArrowUp: { x: 0, y: -KEY_STEP_PX },
  ArrowDown: { x: 0, y: KEY_STEP_PX },
};

export interface RecorteDeAvatarProps {
  fichero: File;
  onCancelar: () => void;
  /** Gets the framed square, or the picked file as it was where it can't be cut. */
  onListo: (picture: File) => void;
}

/** Lets the person choose which square of a photo stands for them. */
export function RecorteDeAvatar({ fichero, onCancelar, onListo }: RecorteDeAvatarProps) {
  const { t } = useTranslation();
  const address = useFileAddress(fichero);
  const [picture, setPicture] = useState<HTMLImageElement>();
  const [framing, setFraming] = useState<Framing>({ scale: 1, offset: { x: 0, y: 0 } });
  const [isSaving, setIsSaving] = useState(false);
  const { scale, offset } = framing;
  const size = picture && sizeOf(picture);

  const frame = (change: (now: Framing) => Partial<Framing>) => {
    if (size) setFraming((now) => clampFraming(size, { ...now, ...change(now) }));
  };
  const begin = (loaded: HTMLImageElement) => {
    setPicture(loaded);
    setFraming({ scale: minScale(sizeOf(loaded)), offset: { x: 0, y: 0 } });
  };
  const giveUp = () => {
    logger.general.error('[RecorteDeAvatar] No se pudo leer la imagen elegida');
    onCancelar();
    showAlert(t('images.errors.processFailed'));
  };
  const save = async () => {
    if (!picture) return;
    setIsSaving(true);
    onListo(await cut(picture, framing, fichero));
  };

  return (
    <Dialog
      title={t('avatarPicker.cropTitle')}
      className="crop"
      onClose={() => !isSaving && onCancelar()}
      actions={
        <>
          <Button variant="outline" disabled={isSaving} onClick={onCancelar}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" disabled={!picture} isLoading={isSaving} onClick={save}>
            {t('common.save')}
          </Button>
        </>
      }
    >
      <Viewport
        label={t('avatarPicker.cropHint')}
        offset={offset}
        onMove={(next) => frame(() => ({ offset: next }))}
        onZoom={(factor) => frame((now) => ({ scale: now.scale * factor }))}
      >
        {address && (
          <img
            src={address}
            alt=""
            draggable={false}
            style={
              size && {
                width: size.width * scale,
                height: size.height * scale,
                translate: `calc(-50% + ${offset.x}px) calc(-50% + ${offset.y}px)`,
              }
            }
            onLoad={(event) => begin(event.currentTarget)}
            onError={giveUp}
          />
        )}
        {!picture && <Spinner size={28} />}
      </Viewport>
      <p className="crop-hint">{t('avatarPicker.cropHint')}</p>
      <ZoomSlider
        size={size}
        scale={scale}
        label={t('avatarPicker.zoom')}
        onChange={(next) => frame(() => ({ scale: next }))}
      />
    </Dialog>
  );
}

interface ViewportProps {
  label: string;
  offset: Point;
  onMove: (offset: Point) => void;
  onZoom: (factor: number) => void;
  children: ReactNode;
}

/** Moves what lies behind it: dragged with the pointer, or with the arrow keys. */
function Viewport({ label, offset, onMove, onZoom, children }: ViewportProps) {
  const grabbedAt = useRef<Point>(null);
  const grab = (event: PointerEvent) => {
    event.currentTarget.setPointerCapture(event.pointerId);
    grabbedAt.current = { x: event.clientX - offset.x, y: event.clientY - offset.y };
  };
  const drag = ({ clientX, clientY, buttons }: PointerEvent) => {
    const { current: from } = grabbedAt;
    if (from && buttons > 0) onMove({ x: clientX - from.x, y: clientY - from.y });
  };
  const letGo = () => {
    grabbedAt.current = null;
  };
  const moveWithKeys = (event: KeyboardEvent) => {
    const step = ARROWS[event.key];
    if (!step) return;
    event.preventDefault();
    onMove({ x: offset.x + step.x, y: offset.y + step.y });
  };
  return (
    <div
      role="application"
      aria-label={label}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the picture.
      tabIndex={0}
      className="crop-viewport"
      style={{ width: CROP_VIEWPORT_PX, height: CROP_VIEWPORT_PX }}
      onPointerDown={grab}
      onPointerMove={drag}
      onPointerUp={letGo}
      onPointerCancel={letGo}
      onWheel={(event) => onZoom(WHEEL_ZOOM_FACTOR ** wheelSteps(event))}
      onKeyDown={moveWithKeys}
    >
      {children}
    </div>
  );
}

interface ZoomSliderProps {
  /** Nothing until the picture is there. */
  size: Size | undefined;
  scale: number;
  label: string;
  onChange: (scale: number) => void;
}

function ZoomSlider({ size, scale, label, onChange }: ZoomSliderProps) {
  const [min, max] = size ? [minScale(size), maxScale(size)] : [1, 4];
  const fill = `${(100 * (scale - min)) / (max - min)}%`;
  const touched = useTouchedValue(scale, onChange);
  return (
    <div className="slider">
      <ZoomOut size={16} />
      <input
        type="range"
        aria-label={label}
        min={min}
        max={max}
        step={min / 100}
        value={scale}
        disabled={!size}
        style={{ '--slider-fill': fill } as CSSProperties}
        {...touched}
        onChange={(event) => onChange(event.target.valueAsNumber)}
      />
      <ZoomIn size={16} />
    </div>
  );
}

function useFileAddress(file: File): string | undefined {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(file);
    setAddress(made);
    return () => URL.revokeObjectURL(made);
  }, [file]);
  return address;
}

async function cut(picture: HTMLImageElement, framing: Framing, original: File): Promise<File> {
  const { left, top, side } = framedSquare(sizeOf(picture), framing);
  const output = { width: CROP_OUTPUT_PX, height: CROP_OUTPUT_PX };
  try {
    const blob = await toJpeg(output, JPEG_QUALITY, (context) =>
      context.drawImage(picture, left, top, side, side, 0, 0, CROP_OUTPUT_PX, CROP_OUTPUT_PX),
    );
    return new File([blob], 'avatar.jpg', { type: 'image/jpeg' });
  } catch (error) {
    logger.general.error('[RecorteDeAvatar] No se pudo recortar:', error);
    return original;
  }
}

function sizeOf({ naturalWidth: width, naturalHeight: height }: HTMLImageElement): Size {
  return { width, height };
}
