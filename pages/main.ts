import './styles/theme.css'
import { createApp } from 'vue'
import { ElButton } from 'element-plus'

createApp({ components: { ElButton }, template: '', render: () => null }).mount('#app')
