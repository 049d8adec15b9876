import '@fontsource-variable/inter/index.css';
import './look/design-tokens.css';
