import './styles/index.css';

export { Button, type ButtonLook, type ButtonProps, buttonVariants } from './Button';
export { classNames } from './classNames';
export { IconButton, type IconButtonProps } from './IconButton';
export { Input, type InputProps } from './Input';
export { LOGO_GRADIENT, LOGO_TEXT_COLOR, Logo, type LogoProps, ProductName } from './Logo';
export { Spinner, type SpinnerProps } from './Spinner';
export * from './theme';
