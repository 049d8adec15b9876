import '@fontsource-variable/inter/index.css';
import './design-tokens.css';
