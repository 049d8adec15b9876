// One region a line: code, name, short name, the short name's sounds. A line with "#" opens a province.
export const regionTable = `
# 110000 北京市
110100 北京市 北京 bei jing
# 120000 天津市
120100 天津市 天津 tian jin
# 130000 河北省
130100 石家庄市 石家庄 shi jia zhuang
130200 唐山市 唐山 tang shan
130300 秦皇岛市 秦皇岛 qin huang dao
130400 邯郸市 邯郸 han dan
130500 邢台市 邢台 xing tai
130600 保定市 保定 bao ding
130700 张家口市 张家口 zhang jia kou
130800 承德市 承德 cheng de
130900 沧州市 沧州 cang zhou
131000 廊坊市 廊坊 lang fang
131100 衡水市 衡水 heng shui
# 140000 山西省
140100 太原市 太原 tai yuan
140200 大同市 大同 da tong
140300 阳泉市 阳泉 yang quan
140400 长治市 长治 chang zhi
140500 晋城市 晋城 jin cheng
140600 朔州市 朔州 shuo zhou
140700 晋中市 晋中 jin zhong
140800 运城市 运城 yun cheng
140900 忻州市 忻州 xin zhou
141000 临汾市 临汾 lin fen
141100 吕梁市 吕梁 lv liang
# 150000 内蒙古自治区
150100 呼和浩特市 呼和浩特 hu he hao te
150200 包头市 包头 bao tou
150300 乌海市 乌海 wu hai
150400 赤峰市 赤峰 chi feng
150500 通辽市 通辽 tong liao
150600 鄂尔多斯市 鄂尔多斯 e er duo si
150700 呼伦贝尔市 呼伦贝尔 hu lun bei er
150800 巴彦淖尔市 巴彦淖尔 ba yan nao er
150900 乌兰察布市 乌兰察布 wu lan cha bu
152200 兴安盟 兴安 xing an
152500 锡林郭勒盟 锡林郭勒 xi lin guo le
152900 阿拉善盟 阿拉善 a la shan
# 210000 辽宁省
210100 沈阳市 沈阳 shen yang
210200 大连市 大连 da lian
210300 鞍山市 鞍山 an shan
210400 抚顺市 抚顺 fu shun
210500 本溪市 本溪 ben xi
210600 丹东市 丹东 dan dong
210700 锦州市 锦州 jin zhou
210800 营口市 营口 ying kou
210900 阜新市 阜新 fu xin
211000 辽阳市 辽阳 liao yang
211100 盘锦市 盘锦 pan jin
211200 铁岭市 铁岭 tie ling
211300 朝阳市 朝阳 chao yang
211400 葫芦岛市 葫芦岛 hu lu dao
# 220000 吉林省
220100 长春市 长春 chang chun
220200 吉林市 吉林 ji lin
220300 四平市 四平 si ping
220400 辽源市 辽源 liao yuan
220500 通化市 通化 tong hua
220600 白山市 白山 bai shan
220700 松原市 松原 song yuan
220800 白城市 白城 bai cheng
222400 延边朝鲜族自治州 延边 yan bian
# 230000 黑龙江省
230100 哈尔滨市 哈尔滨 ha er bin
230200 齐齐哈尔市 齐齐哈尔 qi qi ha er
230300 鸡西市 鸡西 ji xi
230400 鹤岗市 鹤岗 he gang
230500 双鸭山市 双鸭山 shuang ya shan
230600 大庆市 大庆 da qing
230700 伊春市 伊春 yi chun
230800 佳木斯市 佳木斯 jia mu si
230900 七台河市 七台河 qi tai he
231000 牡丹江市 牡丹江 mu dan jiang
231100 黑河市 黑河 hei he
231200 绥化市 绥化 sui hua
232700 大兴安岭地区 大兴安岭 da xing an ling
# 310000 上海市
310100 上海市 上海 shang hai
# 320000 江苏省
320100 南京市 南京 nan jing
320200 无锡市 无锡 wu xi
320300 徐州市 徐州 xu zhou
320400 常州市 常州 chang zhou
320500 苏州市 苏州 su zhou
320600 南通市 南通 nan tong
320700 连云港市 连云港 lian yun gang
320800 淮安市 淮安 huai an
320900 盐城市 盐城 yan cheng
321000 扬州市 扬州 yang zhou
321100 镇江市 镇江 zhen jiang
321200 泰州市 泰州 tai zhou
321300 宿迁市 宿迁 su qian
# 330000 浙江省
330100 杭州市 杭州 hang zhou
330200 宁波市 宁波 ning bo
330300 温州市 温州 wen zhou
330400 嘉兴市 嘉兴 jia xing
330500 湖州市 湖州 hu zhou
330600 绍兴市 绍兴 shao xing
330700 金华市 金华 jin hua
330800 衢州市 衢州 qu zhou
330900 舟山市 舟山 zhou shan
331000 台州市 台州 tai zhou
331100 丽水市 丽水 li shui
# 340000 安徽省
340100 合肥市 合肥 he fei
340200 芜湖市 芜湖 wu hu
340300 蚌埠市 蚌埠 beng bu
340400 淮南市 淮南 huai nan
340500 马鞍山市 马鞍山 ma an shan
340600 淮北市 淮北 huai bei
340700 铜陵市 铜陵 tong ling
340800 安庆市 安庆 an qing
341000 黄山市 黄山 huang shan
341100 滁州市 滁州 chu zhou
341200 阜阳市 阜阳 fu yang
341300 宿州市 宿州 su zhou
341500 六安市 六安 lu an
341600 亳州市 亳州 bo zhou
341700 池州市 池州 chi zhou
341800 宣城市 宣城 xuan cheng
# 350000 福建省
350100 福州市 福州 fu zhou
350200 厦门市 厦门 xia men
350300 莆田市 莆田 pu tian
350400 三明市 三明 san ming
350500 泉州市 泉州 quan zhou
350600 漳州市 漳州 zhang zhou
350700 南平市 南平 nan ping
350800 龙岩市 龙岩 long yan
350900 宁德市 宁德 ning de
# 360000 江西省
360100 南昌市 南昌 nan chang
360200 景德镇市 景德镇 jing de zhen
360300 萍乡市 萍乡 ping xiang
360400 九江市 九江 jiu jiang
360500 新余市 新余 xin yu
360600 鹰潭市 鹰潭 ying tan
360700 赣州市 赣州 gan zhou
360800 吉安市 吉安 ji an
360900 宜春市 宜春 yi chun
361000 抚州市 抚州 fu zhou
361100 上饶市 上饶 shang rao
# 370000 山东省
370100 济南市 济南 ji nan
370200 青岛市 青岛 qing dao
370300 淄博市 淄博 zi bo
370400 枣庄市 枣庄 zao zhuang
370500 东营市 东营 dong ying
370600 烟台市 烟台 yan tai
370700 潍坊市 潍坊 wei fang
370800 济宁市 济宁 ji ning
370900 泰安市 泰安 tai an
371000 威海市 威海 wei hai
371100 日照市 日照 ri zhao
371300 临沂市 临沂 lin yi
371400 德州市 德州 de zhou
371500 聊城市 聊城 liao cheng
371600 滨州市 滨州 bin zhou
371700 菏泽市 菏泽 he ze
# 410000 河南省
410100 郑州市 郑州 zheng zhou
410200 开封市 开封 kai feng
410300 洛阳市 洛阳 luo yang
410400 平顶山市 平顶山 ping ding shan
410500 安阳市 安阳 an yang
410600 鹤壁市 鹤壁 he bi
410700 新乡市 新乡 xin xiang
410800 焦作市 焦作 jiao zuo
410900 濮阳市 濮阳 pu yang
411000 许昌市 许昌 xu chang
411100 漯河市 漯河 luo he
411200 三门峡市 三门峡 san men xia
411300 南阳市 南阳 nan yang
411400 商丘市 商丘 shang qiu
411500 信阳市 信阳 xin yang
411600 周口市 周口 zhou kou
411700 驻马店市 驻马店 zhu ma dian
419001 济源市 济源 ji yuan
# 420000 湖北省
420100 武汉市 武汉 wu han
420200 黄石市 黄石 huang shi
420300 十堰市 十堰 shi yan
420500 宜昌市 宜昌 yi chang
420600 襄阳市 襄阳 xiang yang
420700 鄂州市 鄂州 e zhou
420800 荆门市 荆门 jing men
420900 孝感市 孝感 xiao gan
421000 荆州市 荆州 jing zhou
421100 黄冈市 黄冈 huang gang
421200 咸宁市 咸宁 xian ning
421300 随州市 随州 sui zhou
422800 恩施土家族苗族自治州 恩施 en shi
429004 仙桃市 仙桃 xian tao
429005 潜江市 潜江 qian jiang
429006 天门市 天门 tian men
429021 神农架林区 神农架 shen nong jia
# 430000 湖南省
430100 长沙市 长沙 chang sha
430200 株洲市 株洲 zhu zhou
430300 湘潭市 湘潭 xiang tan
430400 衡阳市 衡阳 heng yang
430500 邵阳市 邵阳 shao yang
430600 岳阳市 岳阳 yue yang
430700 常德市 常德 chang de
430800 张家界市 张家界 zhang jia jie
430900 益阳市 益阳 yi yang
431000 郴州市 郴州 chen zhou
431100 永州市 永州 yong zhou
431200 怀化市 怀化 huai hua
431300 娄底市 娄底 lou di
433100 湘西土家族苗族自治州 湘西 xiang xi
# 440000 广东省
440100 广州市 广州 guang zhou
440200 韶关市 韶关 shao guan
440300 深圳市 深圳 shen zhen
440400 珠海市 珠海 zhu hai
440500 汕头市 汕头 shan tou
440600 佛山市 佛山 fo shan
440700 江门市 江门 jiang men
440800 湛江市 湛江 zhan jiang
440900 茂名市 茂名 mao ming
441200 肇庆市 肇庆 zhao qing
441300 惠州市 惠州 hui zhou
441400 梅州市 梅州 mei zhou
441500 汕尾市 汕尾 shan wei
441600 河源市 河源 he yuan
441700 阳江市 阳江 yang jiang
441800 清远市 清远 qing yuan
441900 东莞市 东莞 dong guan
442000 中山市 中山 zhong shan
445100 潮州市 潮州 chao zhou
445200 揭阳市 揭阳 jie yang
445300 云浮市 云浮 yun fu
# 450000 广西壮族自治区
450100 南宁市 南宁 nan ning
450200 柳州市 柳州 liu zhou
450300 桂林市 桂林 gui lin
450400 梧州市 梧州 wu zhou
450500 北海市 北海 bei hai
450600 防城港市 防城港 fang cheng gang
450700 钦州市 钦州 qin zhou
450800 贵港市 贵港 gui gang
450900 玉林市 玉林 yu lin
451000 百色市 百色 bai se
451100 贺州市 贺州 he zhou
451200 河池市 河池 he chi
451300 来宾市 来宾 lai bin
451400 崇左市 崇左 chong zuo
# 460000 海南省
460100 海口市 海口 hai kou
460200 三亚市 三亚 san ya
460300 三沙市 三沙 san sha
460400 儋州市 儋州 dan zhou
469001 五指山市 五指山 wu zhi shan
469002 琼海市 琼海 qiong hai
469005 文昌市 文昌 wen chang
469006 万宁市 万宁 wan ning
469007 东方市 东方 dong fang
469021 定安县 定安 ding an
469022 屯昌县 屯昌 tun chang
469023 澄迈县 澄迈 cheng mai
469024 临高县 临高 lin gao
469025 白沙黎族自治县 白沙 bai sha
469026 昌江黎族自治县 昌江 chang jiang
469027 乐东黎族自治县 乐东 le dong
469028 陵水黎族自治县 陵水 ling shui
469029 保亭黎族苗族自治县 保亭 bao ting
469030 琼中黎族苗族自治县 琼中 qiong zhong
# 500000 重庆市
500100 重庆市 重庆 chong qing
# 510000 四川省
510100 成都市 成都 cheng du
510300 自贡市 自贡 zi gong
510400 攀枝花市 攀枝花 pan zhi hua
510500 泸州市 泸州 lu zhou
510600 德阳市 德阳 de yang
510700 绵阳市 绵阳 mian yang
510800 广元市 广元 guang yuan
510900 遂宁市 遂宁 sui ning
511000 内江市 内江 nei jiang
511100 乐山市 乐山 le shan
511300 南充市 南充 nan chong
511400 眉山市 眉山 mei shan
511500 宜宾市 宜宾 yi bin
511600 广安市 广安 guang an
511700 达州市 达州 da zhou
511800 雅安市 雅安 ya an
511900 巴中市 巴中 ba zhong
512000 资阳市 资阳 zi yang
513200 阿坝藏族羌族自治州 阿坝 a ba
513300 甘孜藏族自治州 甘孜 gan zi
513400 凉山彝族自治州 凉山 liang shan
# 520000 贵州省
520100 贵阳市 贵阳 gui yang
520200 六盘水市 六盘水 liu pan shui
520300 遵义市 遵义 zun yi
520400 安顺市 安顺 an shun
520500 毕节市 毕节 bi jie
520600 铜仁市 铜仁 tong ren
522300 黔西南布依族苗族自治州 黔西南 qian xi nan
522600 黔东南苗族侗族自治州 黔东南 qian dong nan
522700 黔南布依族苗族自治州 黔南 qian nan
# 530000 云南省
530100 昆明市 昆明 kun ming
530300 曲靖市 曲靖 qu jing
530400 玉溪市 玉溪 yu xi
530500 保山市 保山 bao shan
530600 昭通市 昭通 zhao tong
530700 丽江市 丽江 li jiang
530800 普洱市 普洱 pu er
530900 临沧市 临沧 lin cang
532300 楚雄彝族自治州 楚雄 chu xiong
532500 红河哈尼族彝族自治州 红河 hong he
532600 文山壮族苗族自治州 文山 wen shan
532800 西双版纳傣族自治州 西双版纳 xi shuang ban na
532900 大理白族自治州 大理 da li
533100 德宏傣族景颇族自治州 德宏 de hong
533300 怒江傈僳族自治州 怒江 nu jiang
533400 迪庆藏族自治州 迪庆 di qing
# 540000 西藏自治区
540100 拉萨市 拉萨 la sa
540200 日喀则市 日喀则 ri ka ze
540300 昌都市 昌都 chang du
540400 林芝市 林芝 lin zhi
540500 山南市 山南 shan nan
540600 那曲市 那曲 na qu
542500 阿里地区 阿里 a li
# 610000 陕西省
610100 西安市 西安 xi an
610200 铜川市 铜川 tong chuan
610300 宝鸡市 宝鸡 bao ji
610400 咸阳市 咸阳 xian yang
610500 渭南市 渭南 wei nan
610600 延安市 延安 yan an
610700 汉中市 汉中 han zhong
610800 榆林市 榆林 yu lin
610900 安康市 安康 an kang
611000 商洛市 商洛 shang luo
# 620000 甘肃省
620100 兰州市 兰州 lan zhou
620200 嘉峪关市 嘉峪关 jia yu guan
620300 金昌市 金昌 jin chang
620400 白银市 白银 bai yin
620500 天水市 天水 tian shui
620600 武威市 武威 wu wei
620700 张掖市 张掖 zhang ye
620800 平凉市 平凉 ping liang
620900 酒泉市 酒泉 jiu quan
621000 庆阳市 庆阳 qing yang
621100 定西市 定西 ding xi
621200 陇南市 陇南 long nan
622900 临夏回族自治州 临夏 lin xia
623000 甘南藏族自治州 甘南 gan nan
# 630000 青海省
630100 西宁市 西宁 xi ning
630200 海东市 海东 hai dong
632200 海北藏族自治州 海北 hai bei
632300 黄南藏族自治州 黄南 huang nan
632500 海南藏族自治州 海南 hai nan
632600 果洛藏族自治州 果洛 guo luo
632700 玉树藏族自治州 玉树 yu shu
632800 海西蒙古族藏族自治州 海西 hai xi
# 640000 宁夏回族自治区
640100 银川市 银川 yin chuan
640200 石嘴山市 石嘴山 shi zui shan
640300 吴忠市 吴忠 wu zhong
640400 固原市 固原 gu yuan
640500 中卫市 中卫 zhong wei
# 650000 新疆维吾尔自治区
650100 乌鲁木齐市 乌鲁木齐 wu lu mu qi
650200 克拉玛依市 克拉玛依 ke la ma yi
650400 吐鲁番市 吐鲁番 tu lu fan
650500 哈密市 哈密 ha mi
652300 昌吉回族自治州 昌吉 chang ji
652700 博尔塔拉蒙古自治州 博尔塔拉 bo er ta la
652800 巴音郭楞蒙古自治州 巴音郭楞 ba yin guo leng
652900 阿克苏地区 阿克苏 a ke su
653000 克孜勒苏柯尔克孜自治州 克孜勒苏 ke zi le su
653100 喀什地区 喀什 ka shen
653200 和田地区 和田 he tian
654000 伊犁哈萨克自治州 伊犁 yi li
654200 塔城地区 塔城 ta cheng
654300 阿勒泰地区 阿勒泰 a le tai
659001 石河子市 石河子 shi he zi
659002 阿拉尔市 阿拉尔 a la er
659003 图木舒克市 图木舒克 tu mu shu ke
659004 五家渠市 五家渠 wu jia qu
659005 北屯市 北屯 bei tun
659006 铁门关市 铁门关 tie men guan
659007 双河市 双河 shuang he
659008 可克达拉市 可克达拉 ke ke da la
659009 昆玉市 昆玉 kun yu
659010 胡杨河市 胡杨河 hu yang he
659011 新星市 新星 xin xing
659012 白杨市 白杨 bai yang
# 710000 台湾省
710100 台北市 台北 tai bei
710200 高雄市 高雄 gao xiong
710300 基隆市 基隆 ji long
710400 台中市 台中 tai zhong
710500 台南市 台南 tai nan
710600 新竹市 新竹 xin zhu
710700 嘉义市 嘉义 jia yi
710800 新北市 新北 xin bei
711400 桃园市 桃园 tao yuan
# 810000 香港特别行政区
810100 香港特别行政区 香港 xiang gang
# 820000 澳门特别行政区
820100 澳门特别行政区 澳门 ao men
# overseas 海外
JP 日本 日本 ri ben
KR 韩国 韩国 han guo
SG 新加坡 新加坡 xin jia po
MY 马来西亚 马来西亚 ma lai xi ya
TH 泰国 泰国 tai guo
VN 越南 越南 yue nan
ID 印度尼西亚 印度尼西亚 yin du ni xi ya
PH 菲律宾 菲律宾 fei lv bin
US 美国 美国 mei guo
CA 加拿大 加拿大 jia na da
GB 英国 英国 ying guo
FR 法国 法国 fa guo
DE 德国 德国 de guo
IT 意大利 意大利 yi da li
ES 西班牙 西班牙 xi ban ya
NL 荷兰 荷兰 he lan
CH 瑞士 瑞士 rui shi
SE 瑞典 瑞典 rui dian
RU 俄罗斯 俄罗斯 e luo si
AE 阿联酋 阿联酋 a lian qiu
AU 澳大利亚 澳大利亚 ao da li ya
NZ 新西兰 新西兰 xin xi lan
`;
