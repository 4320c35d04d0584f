export { ConfirmDialog, type ConfirmDialogProps } from './ConfirmDialog';
export { DialogHost, showAlert, showDialog } from './DialogHost';
