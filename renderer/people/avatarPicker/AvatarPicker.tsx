import { Pencil, UserRound, UsersRound } from 'lucide-react';
import { type ChangeEvent, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatFileSize } from '../../core/helpers';
import { logger } from '../../core/log';
import { Button, ConfirmDialog, Dialog, Picture, Spinner, showAlert } from '../../core/ui';
import { avatarService } from '../avatarService';
import { imageProcessing } from '../imageProcessing';
import { useBlobUrlState } from '../useBlobUrlState';
import { AvatarPreview } from './AvatarPreview';
import { RecorteDeAvatar } from './RecorteDeAvatar';
import './AvatarPicker.css';

const AVATAR_MAX_BYTES = 5 * 1024 * 1024;
const AVATAR_LIMIT = '5 MB';

export interface AvatarPickerProps {
  avatarUrl?: string | null;
  userId?: string;
  /** In pixels. */
  size?: number;
  /** Otherwise it only shows the picture. */
  editable?: boolean;
  /** A group's picture is sent by whoever shows this, not by the picker. */
  isGroup?: boolean;
  /** Gets an empty address once the picture is deleted. */
  onAvatarUpdated?: (address: string) => void;
  /** What a group's picture is to be; null when it is to have none. */
  onFileSelected?: (picture: File | null) => void;
}

/** A round picture that its owner can change. */
export function AvatarPicker({
  avatarUrl,
  userId,
  size = 80,
  editable = true,
  isGroup = false,
  onAvatarUpdated,
  onFileSelected,
}: AvatarPickerProps) {
  const { t } = useTranslation();
  const [address, setAddress] = useBlobUrlState();
  const [lostAddress, setLostAddress] = useState<string>();
  const [open, setOpen] = useState<'preview' | 'options' | 'question'>();
  const [picked, setPicked] = useState<File>();
  const [isBusy, setIsBusy] = useState(false);
  const latestUpload = useRef(0);
  const chooser = useRef<HTMLInputElement>(null);

  useLayoutEffect(() => {
    if (!avatarUrl) {
      logger.general.log('[AvatarPicker] No hay avatarUrl, limpiando localAvatarPath');
      setAddress(undefined);
    } else if (userId) {
      const usable = avatarService.getAvatarUrl(avatarUrl, userId);
      if (usable) setAddress(usable);
    }
  }, [avatarUrl, userId, setAddress]);

  const picture = address === lostAddress ? undefined : address;
  const DefaultIcon = isGroup ? UsersRound : UserRound;
  const faceOf = (width: number) =>
    picture ? (
      <Picture src={picture} alt="" onError={() => setLostAddress(picture)} />
    ) : (
      <DefaultIcon size={width} />
    );
  const face = (
    <span className="avatar-picker-face" style={{ width: size, height: size }}>
      {faceOf(size * 0.6)}
    </span>
  );
  if (!editable) return face;

  function takeFile({ currentTarget }: ChangeEvent<HTMLInputElement>) {
    const file = currentTarget.files?.[0];
    // The same file can be chosen again.
    currentTarget.value = '';
    if (!file) return;
    if (file.type.startsWith('image/')) setPicked(file);
    else showAlert(t('avatarPicker.invalidFileType'));
  }

  async function takePicture(cropped: File) {
    setPicked(undefined);
    const file = await reduce(cropped);
    if (file.size > AVATAR_MAX_BYTES) {
      const size = formatFileSize(file.size, { decimals: 1 });
      showAlert(t('avatarPicker.tooLarge', { size, limit: AVATAR_LIMIT }));
    } else if (isGroup) {
      const made = URL.createObjectURL(file);
      setAddress(made);
      onAvatarUpdated?.(made);
      onFileSelected?.(file);
    } else {
      await upload(file);
    }
  }

  async function upload(file: File) {
    latestUpload.current += 1;
    const thisUpload = latestUpload.current;
    setIsBusy(true);
    const answer = await avatarService.uploadAvatar(file);
    if (thisUpload !== latestUpload.current) {
      logger.general.log('[AvatarPicker] Respuesta de una subida ya reemplazada: se ignora');
      return;
    }
    setIsBusy(false);
    if (answer.success) {
      setAddress(URL.createObjectURL(file));
      onAvatarUpdated?.(answer.avatarUrl ?? '');
    }
    showAlert(t(answer.success ? 'avatarPicker.avatarUpdated' : 'avatarPicker.errorUploading'));
  }

  function removeGroupPicture() {
    setOpen(undefined);
    setAddress(undefined);
    onAvatarUpdated?.('');
    onFileSelected?.(null);
  }

  async function deletePicture() {
    setOpen(undefined);
    setIsBusy(true);
    const { success } = await avatarService.deleteAvatar();
    setIsBusy(false);
    if (success) {
      setAddress(undefined);
      onAvatarUpdated?.('');
    }
    showAlert(t(success ? 'avatarPicker.avatarDeleted' : 'avatarPicker.errorDeleting'));
  }

  return (
    <>
      <button
        type="button"
        className="avatar-picker"
        aria-label={t('avatarPicker.changePhoto')}
        title={t('avatarPicker.changePhoto')}
        aria-haspopup="dialog"
        aria-busy={isBusy}
        onClick={() => setOpen('preview')}
      >
        {face}
        <span className="avatar-picker-badge">
          {isBusy ? <Spinner size={14} /> : <Pencil size={14} />}
        </span>
      </button>
      <input ref={chooser} type="file" accept="image/*" hidden onChange={takeFile} />
      {open === 'preview' && (
        <AvatarPreview onChange={() => setOpen('options')} onClose={() => setOpen(undefined)}>
          {faceOf(150)}
        </AvatarPreview>
      )}
      {open === 'options' && (
        <Dialog
          title={t('avatarPicker.changeProfilePhoto')}
          className="avatar-options"
          onClose={() => setOpen(undefined)}
          actions={
            <>
              <Button
                variant="primary"
                onClick={() => {
                  setOpen(undefined);
                  chooser.current?.click();
                }}
              >
                {t('avatarPicker.chooseFromGallery')}
              </Button>
              {picture && (
                <Button
                  variant="outline"
                  className="avatar-options-delete"
                  onClick={isGroup ? removeGroupPicture : () => setOpen('question')}
                >
                  {t('avatarPicker.deletePhoto')}
                </Button>
              )}
              <Button variant="ghost" onClick={() => setOpen(undefined)}>
                {t('common.cancel')}
              </Button>
            </>
          }
        />
      )}
      <ConfirmDialog
        visible={open === 'question'}
        type="error"
        title={t('avatarPicker.deletePhoto')}
        message={t('avatarPicker.deleteAvatarConfirm')}
        confirmText={t('avatarPicker.deletePhoto')}
        onConfirm={deletePicture}
        onCancel={() => setOpen(undefined)}
      />
      {picked && (
        <RecorteDeAvatar
          fichero={picked}
          onCancelar={() => setPicked(undefined)}
          onListo={takePicture}
        />
      )}
    </>
  );
}

async function reduce(file: File): Promise<File> {
  const reduced = await imageProcessing.processFileForUpload(file);
  if (reduced.success) return reduced.file;
  logger.general.warn(
    '[AvatarPicker] No se pudo reducir la foto, se intenta con el original:',
    reduced.error,
  );
  return file;
}
