import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'

/** Which folders may not reach into which others: the client's four programs meet only in bridge/. */
const apart = (files, group, message) => ({
  files,
  rules: { 'no-restricted-imports': ['error', { patterns: [{ group, message }] }] },
})

export default ts.config(
  { ignores: ['dist*/**', 'node_modules/**', '.velqa*/**'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  {
    rules: {
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      'no-undef': 'off',
      'prefer-const': 'error',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      // Layout belongs to Prettier.
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/html-self-closing': 'off',
      'vue/html-indent': 'off',
      'vue/html-closing-bracket-newline': 'off',
      'vue/first-attribute-linebreak': 'off',
      'vue/attributes-order': 'off',
      'vue/require-default-prop': 'off',
      'vue/multi-word-component-names': 'off',
      // Names that other windows and the service know are kept as they are.
      'vue/component-definition-name-casing': 'off',
      'vue/prop-name-casing': 'off',
      'vue/no-v-html': 'error',
    },
  },
  apart(
    ['pages/**'],
    ['**/host/**', '**/desktop/**', '**/service/**'],
    'Pages reach the host through bridge/ and the service over HTTP.',
  ),
  apart(['host/**'], ['**/pages/**', '**/service/**'], 'The host reaches pages through bridge/.'),
  apart(
    ['desktop/**'],
    ['**/pages/**', '**/service/**', '**/host/**', '**/bridge/**', '@bridge'],
    'The desktop runtime knows nothing of Velqa.',
  ),
  apart(
    ['service/**'],
    ['**/pages/**', '**/host/**', '**/desktop/**', '**/bridge/**', '@bridge'],
    'The service is reached only over HTTP and WebSocket.',
  ),
)
